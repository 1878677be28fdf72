import { continueTask, lvEndTask13 } from '#browser/run/end'
import { openFromCard } from '#browser/task-card'
import type { Message } from '#core/records'

const presses: Record<string, (message: Message) => unknown> = {
  open: (message) => openFromCard(message.lvTask?.finalSnapUrl21 || message.lvTask?.url || '', message),
  continue: continueTask,
  stop: (message) => lvEndTask13(message, 'stop'),
  close: (message) => lvEndTask13(message),
}

/** A button on the card of a task. */
export function pressOnTask(name: string, message: Message): unknown {
  return presses[name]?.(message)
}
