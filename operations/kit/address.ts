import { textFrom } from '#operations/kit/read'
import { checkUrl } from '#rules/pages/addresses'
import { safely } from '#rules/text'

/** An address that anybody may open, in its normal form; nothing for one of this machine, its network or with a name in it. */
export function publicAddress(value: unknown): string {
  const url = safely(() => new URL(textFrom(value).trim()), null)
  return url?.protocol === 'https:' && checkUrl(url.href).ok ? url.href : ''
}
