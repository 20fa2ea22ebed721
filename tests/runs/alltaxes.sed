# Gives the made-up country industries that make some of each good, and 0.1 of all taxes, margins and stocks.
s/^Model makedata/Model alltaxes/
s/MAKE(c,i) = 0;/MAKE(c,i) = 0.02*OUTPUT(c);/
s/MAKE(i,i) = /&0.92*/
/V5MAR/b
/ V[1-6]/s/ = 0;/ = 0.1;/
