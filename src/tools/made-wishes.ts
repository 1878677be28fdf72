import { passwordAsked } from '#tools/password-asked'
import { toolArguments } from '#wishes/intents'
import { said, says } from '#wishes/said'
import { isNegated } from '#wishes/told'
import type { Wish } from '#wishes/wish'

/** "My wifi" and "our website" tell what a code is for, not what it is to say. */
const itself =
  /https?:\/\/|^www\.|^[\w.+-]+@[\w-]+\.\w|^\+?[\d\s()/-]{6,}$|^["'“„«].+["'”“»]$|^(?:[a-z\d-]+\.)+[a-z]{2,}(?:\/\S*)?$|^WIFI:/i
const leads = /^(?:(?:for|of|with|from|to|that says|für|mit|aus|von|para|de|con|pour|avec)\s|[:：，\s])+/i
/** Quotation marks belong to it, so it is taken from the message as it stands. */
function contentOf(clause: string): string {
  const qr = said(clause).pieces.find(({ marks }) => marks.has('qr'))
  return clause
    .slice(qr?.end ?? 0)
    .replace(leads, '')
    .replace(/[\s.!。]+$/, '')
}

/** "With 20 characters, without symbols" */
const asWanted =
  /^(?:(?:and|with|of|mit|con|de|avec|without|with no|ohne|sin|sans|und|y|et|,)\s|\d|segur|nuev|fuert|sûr|fort|$)/i

/** What is made on the device at once. */
export const madeWishes: Wish[] = [
  {
    name: 'qr',
    told: { content: 'what the QR code is to say' },
    signs: ['qr'],
    makes: () => true,
    offer: 'Make the QR code',
    sure: ['words/make? qr what'],
    // "QR code for lakes.example"
    needsNoOrder: (_, clause) => !isNegated(clause),
    isSure: (_, clause) => itself.test(contentOf(clause)),
    order: ({ content }, clause) => ({
      intent: 'qr_code',
      tool: toolArguments({
        kind: 'qr',
        content: content ?? contentOf(clause).replace(/^["'“„«](.+)["'”“»]$/, '$1'),
      }),
    }),
  },
  {
    name: 'password',
    told: { wanted: 'length, and what a new password is to be without' },
    signs: ['password make'],
    makes: () => true,
    offer: 'Make a password',
    sure: ['words/make name? password what?'],
    // "My password" is there already, and "a password manager" is no password.
    isSure: ({ name = '', what = '' }) => !said(name).marks.has('own') && asWanted.test(what),
    // "A 6-digit PIN" is one too.
    isNear: (_, message) =>
      /(?<!\p{L})pin(?!\p{L})/iu.test(message) && says(message, 'make', 'words') && !says(message, 'chats'),
    order: ({ wanted }, clause) => ({
      intent: 'password_gen',
      tool: toolArguments({ kind: 'password', ...passwordAsked(`${clause} ${wanted ?? ''}`) }),
    }),
  },
]
