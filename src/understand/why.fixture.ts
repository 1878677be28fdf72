import { newChat } from '#chats/new-chat'
import { genStart } from '#core/running'
import { settledBy } from '#understand/by-words'
import { fits } from '#wishes/forms'
import { isPrivate } from '#wishes/private'
import { doubtOf, orderedAsSaid, partsOf, read, wishesThere } from '#wishes/read'
import { is, said } from '#wishes/said'
import { wishes } from '#wishes/table'
import { firstWord, isToldAsOrder, verbs } from '#wishes/told'

// What a room can do it says there.
import.meta.glob('../*/offers.ts', { eager: true })

/** For `npm run why "…"`: who takes a message by its words alone, or why nobody does. */
export function why(message: string): string {
  const chat = newChat()
  const text = message.trim()
  const settled = settledBy({ text, chat, files: [], messageId: '' }, genStart(chat.id))
  if (settled) {
    const { deeds = [], understanding } = settled.reading
    const orders = deeds.map(({ block, understanding }) => block ?? JSON.stringify(understanding))
    return [
      `Taken by “${settled.what}” (src/understand/by-words.ts):`,
      ...(orders.length > 0 ? orders : [JSON.stringify(understanding)]),
    ].join('\n')
  }
  const likely = read(text, chat).likely.map(({ name }) => name)
  return [
    'Its words order nothing: a model reads it.',
    ...new Set([text, ...partsOf(text)].flatMap(reasonsOf)),
    likely.length > 0 && `Its signs speak for ${likely.join(', ')}: a model is told of that.`,
    '',
    ...said(text).pieces.map(({ text, marks }) => `  ${text.padEnd(20)} ${[...marks].join(', ') || '(in no list)'}`),
  ]
    .filter((line) => line !== false)
    .join('\n')
}

function reasonsOf(text: string): string[] {
  const { pieces } = said(text)
  if (pieces.length === 0) return []
  if (isPrivate(text)) return [`“${text}” is to be kept private (src/wishes/private.ts).`]
  const [alone] = orderedAsSaid(text)
  if (alone) return [`“${text}” by itself is taken by the row “${alone.wish.name}”.`]
  const unsure = new Set<string>()
  const doubts = wishes.flatMap((wish) =>
    (wish.sure ?? []).flatMap((form) => {
      // These take any words, and leave it to `isSure` which.
      const found = /^(?:\*|what|name)$/.test(form) ? null : fits(form, pieces, text)
      const doubt = found && doubtOf({ wish, found, clause: text })
      if (doubt === 'not sure') unsure.add(wish.name)
      if (!found || doubt === 'not sure') return []
      const row = `“${text}” fits “${form}” of the row “${wish.name}”`
      if (doubt) return `${row}, but isn’t built like an order (src/wishes/told.ts).`
      if (!wishesThere().includes(wish)) return `${row}, whose isThere says no: here nothing is saved or connected.`
      const rival = wishesThere().find((one) => one.contends?.(text))
      return rival ? `${row}, but “${rival.name}” may be meant as well: its contends says so.` : []
    }),
  )
  const notSure = unsure.size > 0 && `“${text}” fits ${[...unsure].join(', ')}, whose isSure says no.`
  return [verbOf(text), ...leftOver(text), ...doubts, notSure || ''].filter(Boolean)
}

/** The commonest fault of a new order: its verb is in no list, or in one that orders nothing. */
function verbOf(text: string): string {
  const first = firstWord(text)
  if (!first || isToldAsOrder(text)) return ''
  if (first.marks.size === 0) return `“${first.text}” is in no list of src/wishes/words.`
  if (!is(first, ...verbs))
    return `“${first.text}” is ${[...first.marks].join(', ')}: none is among the verbs of src/wishes/told.ts.`
  return ''
}

/** Words settle a message only where none is left over. */
function leftOver(text: string): string[] {
  return said(text).pieces.flatMap(({ start, end, text: word }) => {
    const [order] = orderedAsSaid(`${text.slice(0, start)}${text.slice(end)}`.replace(/\s+/g, ' '))
    return order ? [`Without “${word}”, the row “${order.wish.name}” would take it.`] : []
  })
}
