/*
 * Offers `openLibrary116` through `late`; the screen's module loads on first call.
 */
import { offer, onFirstCall } from '#core/late'

const library = { ...onFirstCall(() => import('#library/screen'), 'openLibrary116') }
type Library = typeof library

declare module '#core/late' {
  interface Offers extends Library {}
}

offer(library)
