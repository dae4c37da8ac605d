// Filing while the user types on, for kinds of documents that are `in_background`.
//
// A screen has a thread for it, with a workspace of its own. That gets a copy of the module's block and of
// the screen, and the stored version with its locks, and makes the whole change as one. The screen waits for
// it as for any filing; only when that takes long, because somebody has locked a lot for instance, it goes on
// with a blank document. What can't be filed then comes back, as soon as no other document is in its place.
#pragma once
#include "document.h"

// Whether nothing else has to happen when the document on the screen has been filed, and the thread is there.
bool may_file_in_background(document_block&);
// After check_filing. False: it couldn't be filed, and is still on the screen.
bool file_in_background(document_block&);

// Before whatever needs that the last filing is over: waits, with `told` as a message when that takes long,
// and sees to its outcome. The user may give up waiting, and with it the filing.
void await_filing(document_block&, const char* told);
// Before stored documents are looked at that may have been changed just now, here or on another screen of the
// station. Waits for the first second of a filing at most: somebody may hold that up for long, and the user
// goes on with others.
void await_new_filings();
// There is no document with this number. It may be one that is being filed, here or on another screen of the
// station.
void await_filing_of(document_block&, const std::string& number);
// Before this stored one is taken over or changed: nobody goes on with what he has just corrected. False: the
// user doesn't wait until that is filed.
bool await_filing_of(document_block&, mlDMA);
bool is_filing(const document_block&);
bool is_filing(const document_block&, mlDMA);  // this document, which is on file already
// One that has this text there, "A1,A2".
bool is_filing(const document_block&, int prompt, const std::string& text);
// One that couldn't be filed has the screen again. False: there is none.
bool bring_back_unfiled(document_block&);
void remind_of_filing(document_block&);  // on "idle": of one that is over, and that nobody has looked at yet
void end_background(document_block&);    // the screen ends
