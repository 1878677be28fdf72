import type { Chat, Message } from '#core/records'
import { filesSays } from '#files/says'
import { createOptions104 } from '#render/reply-options'
import type { Order } from '#wishes/wish'

/** A button for each file that may be meant, with what is to be done with it. */
export function waysToAnswer(
  chat: Chat,
  names: readonly string[] = [],
  orderFor: (name: string) => Order,
): Partial<Message> {
  if (names.length === 0) return {}
  const says = filesSays(chat)
  const { options104 } = createOptions104(
    names.map((name) => ({ label: name, text: says('edit.meant', { name }), order: orderFor(name) })),
  )
  return { options104 }
}
