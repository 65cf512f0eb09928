house_generate(exchange/payrolllevels.inc make_levels.py payrolllevels.txt)
