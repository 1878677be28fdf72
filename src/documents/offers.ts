/*
 * Hands over makePdf and remakeFile behind import functions instead of static imports, and widens
 * Offers to match.
 */
import { offer, onFirstCall } from '#core/late'

const documents = {
  ...onFirstCall(() => import('#documents/make-pdf'), 'makePdf'),
  ...onFirstCall(() => import('#documents/make-again'), 'remakeFile'),
}
type Documents = typeof documents

declare module '#core/late' {
  interface Offers extends Documents {}
}

offer(documents)
