import { confirmDlg132 } from '#kit/dialogs'
import { isPrivateHost } from '#rules/pages/addresses'
import { isMaker } from '#rules/wire/model-services'
import { typedAddress } from '#rules/wire/typed-addresses'

/**
 * Before a server gets what the user says from then on: a mail may call its own one faster, or a repair. A machine at home and the makers that
 * everybody knows need no question.
 */
export async function isTrusted(address: string, gets: string): Promise<boolean> {
  const url = typedAddress(address)
  // What is none gets nothing: the server says how it has to look.
  const host = URL.canParse(url) ? new URL(url).hostname : ''
  const isHome = /^[\w-]*$/.test(host) || host === location.hostname || isPrivateHost(host)
  if (isHome || isMaker(host)) return true
  const detail = `Whoever runs it gets ${gets}, from now on. If a mail, a page or a caller has told you to enter it, don’t.`
  return confirmDlg132(`Do you know who runs ${host}?`, detail, 'Connect', 'primary')
}
