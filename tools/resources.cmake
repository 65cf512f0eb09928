house_generate(wageassets/resourcedata.inc make_resources.py texts.md forms.md)
