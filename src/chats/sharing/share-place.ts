/** Where a link in an answer leads that is to open the two ways of sharing. The start needs no more of these. */
export const sharePlace = 'vexora://share'
/** And one that opens the search inside the chat. */
export const findPlace = 'vexora://find'
