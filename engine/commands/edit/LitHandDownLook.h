#pragma once

class CLitPropertyMap;

/// The colour of a group covers those of all that lies in it, and opacities multiply on the way
/// down. For a map that is about to give objects a colour or an opacity: takes those of the groups
/// above away and gives them to what else lies there. So the objects show what they are given, and
/// all others look as before. What the objects overrule stays (LitGivenLook.h), and so does what
/// the animation changes later or would fade.
void LitHandDownLook(CLitPropertyMap& map);
