import { safely } from '#rules/text'

/** What a browser saves in place of showing it: where its site says so, and kinds that no browser shows. Else empty. */
export function fileNameOf(disposition: string, type: string, url: string): string {
  if (!/^\s*attachment/i.test(disposition) && !neverShown.test(type)) return ''
  const [, packed = ''] = /filename\*\s*=\s*[\w-]*'[^']*'([^;]+)/i.exec(disposition) ?? []
  const [, quoted = '', bare = ''] = /filename\s*=\s*(?:"([^"]*)"|([^;\s]+))/i.exec(disposition) ?? []
  const last = new URL(url).pathname.split('/').findLast(Boolean) ?? ''
  const name = [packed, quoted || bare, last].find(Boolean) ?? ''
  return safely(() => decodeURIComponent(name), name).replace(/^.*[/\\]/, '') || 'download'
}
const neverShown =
  /^\s*(?:text\/(?:csv|calendar|vcard)|application\/(?:zip|gzip|octet-stream|msword|rtf|epub|vnd\.|x-(?!java|www|xhtml|pdf)))/i
