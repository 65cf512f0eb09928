generate_file(exchange/payrolllevels.inc make_levels.py payrolllevels.txt)
