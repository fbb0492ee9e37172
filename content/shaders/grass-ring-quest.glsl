// Grass that was bent when its mesh was made.
#pragma shader Custom/GrassRingQuest
#pragma include meadow

#ifdef VERTEX
void vertex(inout Vertex v) {
    sway(v);
}
#endif
