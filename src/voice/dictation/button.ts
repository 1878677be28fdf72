import { findId } from '#kit/page'
import { hasKeptPieces } from '#voice/dictation/kept'

const load = () => import('#voice/dictation/dictate')

/** The microphone beside the composer, and what a page that ended had heard and not written yet. */
export function bindDictation105(): void {
  findId('micBtn20')?.addEventListener(
    'click',
    () => void load().then(({ toggleDictation105 }) => toggleDictation105()),
  )
  if (hasKeptPieces()) void load().then(({ takeUpKept }) => takeUpKept())
}
