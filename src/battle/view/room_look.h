#pragma once
class Object;
class Room;

// The ground, walls, props and doors of a room as objects below `parent`. Props are its children "prop0", "prop1"...,
// the gates of its doors are named after the doors.
Object& BuildRoomLook(const Room& room, Object& parent);
