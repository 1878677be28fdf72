import { passwordAsked } from '#tools/password-asked'
import { toolArguments } from '#wishes/intents'
import { is, isThe, said, says } from '#wishes/said'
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

/** "Turn https://… into a QR code", "Mach aus … einen QR-Code": the address stands before it. */
function addressBefore(clause: string): string {
  const { pieces } = said(clause)
  const [address, ...others] = pieces.filter((piece) => is(piece, 'site'))
  const isOrder = pieces.every(
    (piece) => piece === address || (is(piece, ...ofTurning) && !(is(piece, 'asks') && !is(piece, 'could'))),
  )
  return address && others.length === 0 && isOrder && itself.test(address.text) ? address.text : ''
}
const ofTurning = [
  ...(['please', 'could', 'turn', 'convert', 'make', 'sets', 'qr', 'some', 'little', 'end', 'toMe', 'onto'] as const),
  ...(['becomes', 'within', 'off', 'begs'] as const),
]

/** "With 20 characters, without symbols" */
const asWanted =
  /^(?:(?:and|with|of|mit|con|de|avec|without|with no|ohne|sin|sans|und|y|et|,)\s|\d|segur|nuev|fuert|sûr|fort|$)/i

const isThereAlready = (name: string) => said(name).pieces.some((piece) => is(piece, 'own') || isThe(piece))

/** "A password", "four new ones": a few words before it may tell of what kind. */
export const wantsNewPassword = (message: string): boolean =>
  said(message).pieces.some(
    (piece, at, pieces) =>
      (is(piece, 'password') || (/^pins?$/i.test(piece.text) && !says(message, 'chats'))) &&
      (at === 0 || pieces.slice(Math.max(0, at - 3), at).some((before) => is(before, 'some', 'newly', 'amount'))),
  )

/** What is made on the device at once. */
export const madeWishes: Wish[] = [
  {
    name: 'qr',
    told: { content: 'what the QR code is to say. For a Wi-Fi: WIFI:T:WPA;S:its name;P:its password;;' },
    quotes: () => ['content'],
    signs: ['qr'],
    makes: () => true,
    offer: 'Make the QR code',
    sure: ['words/make? qr what', '*'],
    // "QR code for lakes.example"
    needsNoOrder: (_, clause) => !isNegated(clause),
    isSure: ({ qr }, clause) =>
      qr === undefined ? says(clause, 'qr') && addressBefore(clause) !== '' : itself.test(contentOf(clause)),
    order: ({ content }, clause) => ({
      intent: 'qr_code',
      tool: toolArguments({
        kind: 'qr',
        content: (content ?? addressBefore(clause)) || contentOf(clause).replace(/^["'“„«](.+)["'”“»]$/, '$1'),
      }),
    }),
  },
  {
    name: 'password',
    told: { wanted: 'length, and what a new password is to be without' },
    signs: ['password make'],
    makes: () => true,
    isHarmless: () => true,
    offer: 'Make a password',
    sure: ['words/make name? password what?'],
    // "My password" and "the wifi password" are there already, and "a password manager" is no password.
    isSure: ({ name = '', what = '' }) => !isThereAlready(name) && asWanted.test(what),
    // "New password for flat 12", "I need a 4-digit PIN"
    isNear: (_, message) => wantsNewPassword(message),
    order: ({ wanted }, clause) => ({
      intent: 'password_gen',
      tool: toolArguments({ kind: 'password', ...passwordAsked(`${clause} ${wanted ?? ''}`) }),
    }),
  },
]
