export interface BaseChecked {
  ok: boolean
  /** Without a slash at its end. Empty when it won't do. */
  base: string
  reason: string
}

/** Whether a service may be reached under this address, as far as its form tells. The vault looks where it leads. */
export function checkedBase(typed: unknown): BaseChecked {
  const refused = (reason: string): BaseChecked => ({ ok: false, base: '', reason })
  const text = typeof typed === 'string' ? typed.trim() : ''
  const isPlain = text !== '' && text.length <= 2048 && !/[\u0000- \\]/.test(text)
  if (!isPlain || !URL.canParse(text)) return refused('not-a-url')
  const { protocol, username, password, search, hash, port, hostname, pathname } = new URL(text)
  if (protocol !== 'https:') return refused('https-only')
  if (username || password) return refused('embedded-credentials')
  if (search || hash) return refused('query-or-fragment')
  if (port) return refused('port-not-allowed')
  const host = hostname.toLowerCase().replace(/\.$/, '')
  if (!host || host.length > 253) return refused('bad-host')
  if (host === 'localhost' || /\.(?:localhost|local|internal)$/.test(host)) return refused('private-host')
  if (/%(?:2f|5c|2e)|\/\/|\\/i.test(pathname)) return refused('ambiguous-path')
  return { ok: true, base: `https://${host}${pathname.replace(/\/+$/, '')}`, reason: '' }
}
