"""Signs in to Dynamics 365 with the browser and counts the accounts of an organisation.

    python3 examples/signin.py myorg.crm.dynamics.com

It needs the Dynamics engine in the module's Vornask directory; the local one knows no organisations.
"""

import sys

import vornask

if len(sys.argv) != 2:
    sys.exit(__doc__)
server = sys.argv[1]

print("Please sign in with your browser.")
try:
    token = vornask.signin(Server=server, Timeout=180000)  # three minutes, for a second factor
except vornask.Error as error:
    sys.exit("The sign-in failed: %s" % error)

connection = vornask.connect(Server=server, Authentication="OAuth", **token)
cursor = connection.cursor()
cursor.execute("SELECT COUNT(*) FROM account")
print(cursor.fetchone()[0], "accounts")
connection.close()
