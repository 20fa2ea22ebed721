#pragma once
// Answers that are one whole number: any, one not less than the least, or one between two bounds. Others are
// asked for again.

int ovinnt();
int ovinim(int least);
int ovbet(int least, int most);
