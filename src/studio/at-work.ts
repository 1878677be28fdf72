/** Orders that the server doesn't have yet: it would never know of one whose page closes now. */
export const sending: Set<string> = new Set()
