/*
 * Hands `wishesIn` module source as plain text and expects the member names of `interface Wishes`
 * in written order, or an empty list where that interface is absent.
 */
import { expect, test } from 'vitest'
import { wishesIn } from './missing.mjs'

test('finds what is written out, in whatever form', () => {
  // `word` stands in a comment and `then` is a parameter on its own line, so neither may count.
  const wishes = `declare module '#core/late' {
  interface Wishes {
    /** Not this: word(). */
    speak(text: string, options?: { fast: boolean }): Promise<void>
    find<T>(
      item: T,
      then: (found: T) => void,
    ): Record<string, T>
    readonly ready: boolean // nor that
    a(): void; b(): void
  }
}`
  expect(wishesIn(wishes)).toEqual(['speak', 'find', 'ready', 'a', 'b'])
})

test('a room that is built has no wishes', () => {
  const built = `const voice = { speak }
type Voice = typeof voice
declare module '#core/late' {
  interface Offers extends Voice {}
}
offer(voice)`
  expect(wishesIn(built)).toEqual([])
})
