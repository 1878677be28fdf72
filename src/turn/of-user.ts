import type { Message } from '#core/records'

/** "/canvas" and the like are carried out on the device. */
export function isGesture(text: string): boolean {
  return /^\/\S/.test(text)
}

/** A schedule or another chat may write in the user's name, and a web page may have told it what. */
export function isOfUser({ origin107 = 'user' }: Pick<Message, 'origin107'>): boolean {
  return origin107 === 'user'
}
