import { lacksModel } from '#assistant/routes/config'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { isAble } from '#models/abilities'
import type { RunRecord } from '#studio/types'
import type { Wish } from '#wishes/wish'

/** What the picture shows that was made last, if the chat has ended with one. */
function lastPrompt(chat?: Chat): string {
  const answer = chat?.messages.findLast(({ role }) => role === 'assistant')
  const isOf = ({ id, rows }: RunRecord) =>
    id === answer?.making || rows.some(({ url }) => url && url === answer?.imageUrl)
  return state.genRuns136.list.find(isOf)?.prompt ?? ''
}

export const wishes: Wish[] = [
  {
    name: 'picture',
    told: { what: 'all that it shows, also what stays of an earlier one' },
    isThere: () => isAble('pictures'),
    isNear: (chat) => lastPrompt(chat) !== '',
    signs: ['picture', 'draw'],
    sure: ['same what?', 'picture what', 'draw what'],
    // "Draw a conclusion": where a model is there, it decides.
    isSure: ({ same, picture }, _, chat) => (same ? lastPrompt(chat) !== '' : picture !== undefined || lacksModel()),
    order({ what = '', same }, clause, chat) {
      const picture = same ? [lastPrompt(chat), what].filter(Boolean).join(', ') : what || clause
      return { intent: 'image_gen', picture }
    },
  },
]
