import { late } from '#core/late'
import type { Chat } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { anyOf } from '#rules/phrases'
import { type AnsweringTurn, isResolved } from '#talk/context'
import { hideTyping, showTyping } from '#talk/progress'
import { carryOut } from '#turn/deeds'
import { pdfOrder } from '#turn/pdf-orders'
import { deedOf } from '#wishes/blocks'
import { partsOf, read } from '#wishes/read'
import { firstOf, is, said, says } from '#wishes/said'
import type { Deed } from '#wishes/wish'

/** A longer message brings the text for the file, and nothing in that is an order. */
const longest = 300

/** "Make a PDF of this and remind me at nine": what is ordered beside the file, where its words leave no doubt. */
export function orderedBeside(text: string, chat: Chat): Deed[] {
  const parts = text.length <= longest ? partsOf(text) : []
  if (!parts.some(pdfOrder)) return []
  const orders = parts.filter((part) => !pdfOrder(part)).flatMap((part) => read(part, chat).sure)
  return orders.filter(({ wish }) => !wish.takesFiles).map((order) => deedOf(order, chat))
}

/** Behind one of these, what is named belongs to the app. */
const opensFeatures = anyOf(
  `with, that, where, which, who, to, mit, die, das, der, um, wo, con, que, donde, avec, qui, où, che, dove, com, onde`,
  'i',
)

/**
 * "A website about tea and its own description as a PDF": the app that is ordered beside a PDF which has yet to be written.
 * Null where the PDF may be something that the app is to do.
 */
export function appBeside(text: string, chat: Chat): Deed | null {
  const parts = text.length <= longest && /pdf/i.test(text) ? partsOf(text).filter(Boolean) : []
  for (let border = 1; border < parts.length; border += 1) {
    const at = text.indexOf(parts[border]!, text.indexOf(parts[border - 1]!) + parts[border - 1]!.length)
    const [before, behind] = [text.slice(0, at), text.slice(at)]
    const ways = [
      [before, behind],
      [behind, before],
    ] as const
    for (const [app, paper] of ways) {
      const goesOn = app === before && !opensFeatures.test(app)
      if (/pdf/i.test(app) || !isPaper(paper, goesOn) || ofText.test(paper)) continue
      const [order, ...others] = read(app.replace(links, ''), chat).sure
      if (order?.wish.name === 'app' && others.length === 0) return deedOf(order, chat)
    }
  }
  return null
}

/** Between the two. */
const links = /(?:[\s,]+(?:and|und|y|e|et|also|auch|también|aussi|anche|também))*\W*$/i

/** That one is there already, and no app. */
const ofText = anyOf(
  'this, these, above, your, previous, attached, dies, dieses, deine, esto, eso, tu, ceci, ta, questo, isto',
  'i',
)

/** "A description as a PDF" */
const asPdf = /(?<!\p{L})(?:as|als|como|come|en|em|in)\s+(?:an?\s|ein\s|una?\s|um\s)?pdf/iu
const ofApp = ['it', 'put'] as const
const ofPaper = ['little', 'and', 'please', 'make', 'words'] as const

/** "Make a PDF of the rules", and behind a plain order "a PDF that describes it" too. "Export them as a PDF" is for the app. */
function isPaper(part: string, goesOn: boolean): boolean {
  const { pieces } = said(part)
  const named = pieces.slice(
    0,
    pieces.findIndex(({ text }) => /pdf/i.test(text)),
  )
  const isText = asPdf.test(part)
  // "Let it export them as a PDF" and "users can print a PDF" are for the app.
  if (!named.every((piece) => (isText ? !is(piece, ...ofApp) : is(piece, ...ofPaper)))) return false
  if (is(firstOf(pieces, 'and'), 'make')) return pdfOrder(part)?.negated === false && (goesOn || !says(part, 'there'))
  const at = pieces.findIndex(({ text }) => /pdf/i.test(text))
  const next = pieces[at + 1]
  // "A PDF download" is a part of the app.
  const isItself = !next || next.marks.has('little') || next.marks.has('end') || /ing$/i.test(next.text)
  return goesOn && isItself && [`make ${part}`, `mach ${part}`].some((order) => pdfOrder(order)?.negated === false)
}

/** Once the file is there. An app is only planned, and waits for a yes. */
export async function doOrderedBeside(turn: AnsweringTurn): Promise<void> {
  const { chat, text, documentPlan } = turn
  const deeds = turn.afterwards ?? (isResolved(documentPlan) ? orderedBeside(text, chat) : [])
  if (deeds.length === 0) return
  const generation = genStart(chat.id)
  if (state.currentChatId === chat.id) showTyping()
  try {
    await carryOut({ ...turn, generation }, deeds)
  } finally {
    genEnd81(generation)
    late.sendWaiting?.(chat.id)
    if (state.currentChatId === chat.id) hideTyping()
  }
}
