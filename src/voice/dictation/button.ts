import { findId } from '#kit/page'
import { hasKeptPieces } from '#voice/dictation/kept'

const load = () => import('#voice/dictation/dictate')

/** The microphone beside the composer, and what a page that ended had heard and not written yet. */
export function bindDictation105(): void {
  const button = findId('micBtn20')
  // So that the first word is heard too.
  for (const sign of ['pointerenter', 'focus']) {
    button?.addEventListener(sign, () => void load().catch(() => undefined), { once: true })
  }
  button?.addEventListener('click', () => void load().then(({ toggleDictation105 }) => toggleDictation105()))
  if (hasKeptPieces()) void load().then(({ takeUpKept }) => takeUpKept())
}
