import type { Snapshot } from '#browser/task/record'
import type { PageElement } from '#rules/live-view-routes'
import { folded } from '#rules/order-words'
import { oneLine } from '#rules/text'

const asksForCookies = /cookie|consent|datenschutz|privacy|privacidad|confidentialite|隐私|隱私|プライバシー/
const refuses =
  /^(?:(?:i )?(?:reject|decline|refuse|deny)(?: all| cookies| all cookies| optional cookies| and close)?|(?:use |accept )?(?:only )?(?:necessary|essential)(?: cookies)?(?: only)?|continue without (?:accepting|agreeing)|(?:alle )?(?:cookies )?ablehnen|alles ablehnen|nur notwendige(?: cookies)?|nur erforderliche(?: cookies)?|rechazar(?: todo| todas| cookies)?|solo necesarias|tout refuser|refuser(?: tout)?|continuer sans accepter|rifiuta(?: tutto)?|rejeitar(?: tudo| todos)?|(?:全部)?拒绝(?:全部)?|仅必要(?:的)?|すべて拒否(?:する)?|拒否(?:する)?)$/

/** The button that refuses cookies, where a page asks about them. Nobody has to be asked for that. */
export function lvAutoGate5({ text, elements }: Snapshot): PageElement | null {
  if (!asksForCookies.test(folded(text))) return null
  return elements.find((element) => element.interactable && refuses.test(folded(oneLine(element.text)))) ?? null
}
