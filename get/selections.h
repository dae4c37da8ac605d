// The fields on which a report asks for a customer, an account or another record.
#pragma once

// As in documents, half a name is enough, and '*' lists them all. The argument text tells the record's
// screen, AR AP EMP NAME GL JOB or INVENTORY. Behind it may stand NAME, when the report compares names and
// not codes, and RANGE: the end of one stays as it was typed, unless it's picked from the list.
void look_up_selection();
