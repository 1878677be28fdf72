import { saying } from '#wishes/patterns'

/**
 * What somebody has said, given or kept here stands in no page of the web, and such words are not to leave the app unasked.
 */

const [toldYou, keptHere, onWeb] = [saying('toldYou'), saying('keptHere'), saying('onWeb')]

/** "The phone number I gave you", "what we talked about" */
export const isOfTalks = (text: string): boolean => !onWeb.test(text) && toldYou.test(text)

/** Also "the recipe I saved", and "everywhere": it may be a note, a mail or a file as well. */
export const isOfOwnWords = (text: string): boolean => isOfTalks(text) || (!onWeb.test(text) && keptHere.test(text))
