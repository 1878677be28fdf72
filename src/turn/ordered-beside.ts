import { late } from '#core/late'
import type { Chat } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { type AnsweringTurn, isResolved } from '#talk/context'
import { hideTyping, showTyping } from '#talk/progress'
import { carryOut } from '#turn/deeds'
import { pdfOrder } from '#turn/pdf-orders'
import { deedOf } from '#wishes/blocks'
import { partsOf, read } from '#wishes/read'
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

/** Once the file is there. An app is only planned, and waits for a yes. */
export async function doOrderedBeside(turn: AnsweringTurn): Promise<void> {
  const { chat, text, documentPlan } = turn
  const deeds = isResolved(documentPlan) ? orderedBeside(text, chat) : []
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
