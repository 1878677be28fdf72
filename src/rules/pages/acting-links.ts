import { listed } from '#rules/phrases'
import { safely, withoutAccents } from '#rules/text'

/** How sites call what a link does that they send by mail. */
const deeds = listed(
  `confirm, verif, validat, activat, enable, unsubscri, subscri, optin, optout, reset, recover, approv, accept, declin, reject,
  authoriz, authoris, authent, oauth, revoke, cancel, delet, remov, magic, login, signin, logon, sso, invit, join, claim, redeem, rsvp,
  click, redirect, bestatig, freigeb, zustimm, abmeld, kundig, stornier, anmeld, aktivier, verific, acept, autoriz, baja, valider,
  desabonn, desinscri, resili, annul, conferm, accett, disiscri, aceit`,
)
/** What it carries to do so. */
const keys = /^(?:.*token|otp|hash|sig|signature|key|code|ticket)$/i

/** "K7QX2M" or "20260114": made for one person, one order or one day. */
const isOfOne = (piece: string) => piece.length > 4 && /\d/.test(piece)
/** Nobody can tell what it stands for, and many a mail leads everywhere by such an address. */
const isSealed = (piece: string) => piece.length > 30 && /\d/.test(piece) && /[a-z]/i.test(piece)

/**
 * A link in a mail may confirm, allow or end something as soon as it is opened, and whoever looks at it has done so. An
 * article, a product or a table may be looked at.
 */
export function actsWhenOpened(address: string): boolean {
  if (!URL.canParse(address)) return true
  const { pathname, searchParams } = new URL(address)
  const path = pathname.split('/').filter(Boolean)
  const values = [...searchParams.values()]
  if ([...path, ...values].some((piece) => piece.split(/[-_]/).some(isSealed))) return true
  if ([...searchParams].some(([name, value]) => keys.test(name) && isOfOne(value))) return true
  const named = withoutAccents(
    [...path.map((piece) => safely(() => decodeURIComponent(piece), piece)), ...searchParams.keys()].join(' '),
  )
  const words = `${named} ${named.replace(/([a-z])([A-Z])/g, '$1 $2')}`.toLowerCase().split(/[^a-z]+/)
  const isNamed = words.some((word) => deeds.some((deed) => word.startsWith(deed)))
  return isNamed && (values.some(Boolean) || path.some((piece) => piece.split(/[-_]/).some(isOfOne)))
}

/** "What does the page say that it links to?", "Öffne den Link" */
export const speaksOfLink = (own: string): boolean =>
  /(?<!\p{L})(?:links?|urls?|pages?|articles?|artikel|(?:web)?sites?|(?:web|internet)?seiten?|adress?e?n?|enlaces?|p[aá]ginas?|art[ií]culos?|liens?|articol[oi]|pagin[ae]|artigos?)(?!\p{L})|链接|网页|网址|文章/iu.test(
    own,
  )
