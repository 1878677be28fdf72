/*
 * Declares the two wishes that end in an `image_gen` order, one for pictures and one for videos.
 * Both wait until the makers are known, and both build their order from the named subject, the
 * clause and the last prompt of the chat.
 */
import { lacksModel } from '#assistant/provider-settings'
import { isAble } from '#models/abilities'
import { isPointer } from '#rules/asks/code-picture'
import { codeBefore, quotesCode } from '#studio/code-to-draw'
import { untilMakersKnown } from '#studio/makers'
import { isAfterVideo, lastPrompt } from '#studio/ordered-by-command'
import { saysOnly } from '#wishes/answers'
import { meansTold } from '#wishes/pointing'
import type { Wish } from '#wishes/wish'

/** Where nothing makes them yet, the order ends in a card that connects what does. */
const hintOf = (deed: 'pictures' | 'videos') =>
  isAble(deed)
    ? ''
    : `Nothing makes ${deed} yet. Reply with the block all the same: the app then shows how to connect it.`

export const wishes: Wish[] = [
  {
    name: 'picture',
    brief: '',
    told: { what: 'all that it shows, also what stays of an earlier one' },
    quotes: () => ['what'],
    // Empty as soon as something can make pictures, so the hint is given only while nothing can.
    hint: () => hintOf('pictures'),
    untilKnown: untilMakersKnown,
    // After a video the other wish is near instead, so the two are not near in the same chat.
    isNear: (chat) => lastPrompt(chat) !== '' && !isAfterVideo(chat),
    signs: ['picture', 'draw'],
    sure: ['same what?', 'picture what', 'draw what'],
    // "Draw a conclusion": where a model is there, it decides. A picture of "this code" would have nothing of the code.
    isSure: ({ same, picture, what = '' }, _, chat) =>
      same ? lastPrompt(chat) !== '' : !isPointer(what) && (picture !== undefined || lacksModel()),
    makes: () => true,
    offer: 'Make the picture',
    // Code comes first: where the words point to some and it is found, that order wins. Otherwise
    // "same" joins the last prompt with what is new, as in "a red kite, at night", and remains a
    // video if the last one was.
    order({ what = '', same }, clause, chat) {
      const code = (isPointer(what) || meansTold(what) || quotesCode(what, chat)) && codeBefore(what, chat)
      if (code) return code
      const picture = same ? [lastPrompt(chat), what].filter(Boolean).join(', ') : what || clause
      return { intent: 'image_gen', picture, ...(same && isAfterVideo(chat) && { isVideo: true }) }
    },
  },
  {
    name: 'video',
    brief: '',
    told: { what: 'all that it shows' },
    hint: () => hintOf('videos'),
    untilKnown: untilMakersKnown,
    isNear: isAfterVideo,
    signs: ['film'],
    sure: ['film what'],
    makes: () => true,
    offer: 'Make the video',
    // Words that name no subject fall back on the last prompt. If there is none either, the words
    // themselves are ordered, so `picture` is not left empty while the clause has text.
    order({ what = '' }, clause, chat) {
      // "Make a short video of it"
      const namesNothing = saysOnly(
        what || clause,
        'film',
        'media',
        'make',
        'turn',
        'convert',
        'onto',
        'some',
        'little',
      )
      return { intent: 'image_gen', isVideo: true, picture: (namesNothing && lastPrompt(chat)) || what || clause }
    },
  },
]
