import type { Message } from '#core/records'

/** Passwords as they are shown: never stored, never logged, and gone with the page. */
const passwords = new WeakMap<Message, string>()

export const Password40 = {
  store: (message: Message, password: string): void => void passwords.set(message, password),
  retrieve: (message: Message): string => passwords.get(message) ?? '',
  has: (message: Message): boolean => passwords.has(message),
}
