#pragma once

namespace google::protobuf {
class Message;
}

// The server's data can be newer than the client's: for whoever stays logged in when it changes, until the next patch.
// What the client has no row for is taken out of a reply before anybody reads it, so no page has to look for it. A new
// record or list that names rows of a table gets a line in known_rows.cpp.
void DropUnknownRows(google::protobuf::Message& reply);
