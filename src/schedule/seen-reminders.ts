import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { neverTwice } from '#rules/never-twice'
import { acknowledgeTask, schedulerWorkerBase20 } from '#schedule/ask-relay'
import { reminderNamed } from '#schedule/reminders-here'

declare module '#core/records' {
  interface Chat {
    /** What was told here and not answered yet, in this order. The first stands alone for earlier versions. */
    pendingAcks20?: string[]
    pendingAck20?: string
  }
}

export function pendingAckAdd20(chat: Chat | null | undefined, id: string | null | undefined): void {
  if (!chat || !id) return
  const queue = queueOf(chat)
  keep(chat, queue.includes(id) ? queue : [...queue, id])
}

export function pendingAckRemove20(chat: Chat | null | undefined, id: string): void {
  if (!chat) return
  keep(
    chat,
    queueOf(chat).filter((one) => one !== id),
  )
}

const queueOf = ({ pendingAcks20, pendingAck20 }: Chat) => pendingAcks20 ?? (pendingAck20 ? [pendingAck20] : [])

function keep(chat: Chat, queue: string[]): void {
  const [first] = queue
  if (first) Object.assign(chat, { pendingAcks20: queue, pendingAck20: first })
  else {
    delete chat.pendingAcks20
    delete chat.pendingAck20
  }
}

/** Whoever writes in a chat has seen what was told there. What the relay doesn't confirm is tried with the next message. */
export const pendingAckDrain20: (chat: Chat) => Promise<void> = neverTwice(async (chat: Chat) => {
  const base = schedulerWorkerBase20()
  for (const id of [...queueOf(chat)]) {
    const copy = reminderNamed(id)
    const isHereAlone = copy && !copy.workerId
    if (!isHereAlone && !(base && (await acknowledgeTask(base, copy?.workerId ?? id)))) continue
    pendingAckRemove20(chat, id)
    save(chat)
  }
})
