import { lacksModel } from '#assistant/routes/config'
import { isAble } from '#models/abilities'
import { isPointer } from '#rules/asks/code-picture'
import { untilMakersKnown } from '#studio/makers'
import { lastPrompt } from '#studio/ordered'
import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  {
    name: 'picture',
    told: { what: 'all that it shows, also what stays of an earlier one' },
    isThere: () => isAble('pictures'),
    untilKnown: untilMakersKnown,
    isNear: (chat) => lastPrompt(chat) !== '',
    signs: ['picture', 'draw'],
    sure: ['same what?', 'picture what', 'draw what'],
    // "Draw a conclusion": where a model is there, it decides. A picture of "this code" would have nothing of the code.
    isSure: ({ same, picture, what = '' }, _, chat) =>
      same ? lastPrompt(chat) !== '' : !isPointer(what) && (picture !== undefined || lacksModel()),
    makes: () => true,
    offer: 'Make the picture',
    order({ what = '', same }, clause, chat) {
      const picture = same ? [lastPrompt(chat), what].filter(Boolean).join(', ') : what || clause
      return { intent: 'image_gen', picture }
    },
  },
  {
    name: 'video',
    told: { what: 'all that it shows' },
    isThere: () => isAble('videos'),
    untilKnown: untilMakersKnown,
    signs: ['film'],
    sure: ['film what'],
    makes: () => true,
    offer: 'Make the video',
    order: ({ what = '' }, clause) => ({ intent: 'image_gen', isVideo: true, picture: what || clause }),
  },
]
