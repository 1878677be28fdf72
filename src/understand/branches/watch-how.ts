import type { Chat } from '#core/records'
import { askedHours } from '#rules/asks/asked-hours'
import { howItComes } from '#schedule/how-it-comes'
import { scheduleSays } from '#schedule/says'
import type { Asked } from '#talk/given-to-branches'
import { placeOf } from '#understand/branches/reminder'

export interface HowTold {
  chat: Chat
  quietHours?: string
  /** Both, as the user hears that they were understood. */
  lines: (string | false)[]
}

/** Where news of what is watched are told, and when not: "… but not between 22 and 7, in the chat House". A sentence asks which chat. */
export function howTold({ chat, text, said }: Asked, isOfPrice: boolean): HowTold | string {
  const place = placeOf(chat, howItComes(text).how.chat ?? '', said)
  if (typeof place === 'string') return place
  const [to = '', from = ''] = askedHours(text)?.between ?? []
  // "The price is not between 10 and 20": only a night begins later than it ends.
  const isQuiet = from !== '' && (from > to || !isOfPrice)
  const says = scheduleSays(said)
  return {
    chat: place.chat,
    ...(isQuiet && { quietHours: `${from}-${to}` }),
    lines: [
      isQuiet && says('quiet', { kind: 'watch', from, to }),
      place.name && says('place', { kind: 'watch', chat: place.name }),
    ],
  }
}
