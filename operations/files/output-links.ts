/*
 * Finds the links in a command's output and gives their positions, so that start and end mark the
 * matching stretch of the original string. Addresses and file places are collected separately,
 * then merged in reading order.
 */
import { isSafePath } from '#rules/builds/project-paths'
import { safely } from '#rules/text'

export type OutputLink =
  | { kind: 'url' | 'pull-request'; url: string; number: number | null; start: number; end: number }
  | { kind: 'file-line'; path: string; line: number; column: number | null; start: number; end: number }

/** What can be opened in the output of a command: secure addresses, and places in files. */
export function outputLinks(output: string): OutputLink[] {
  const addresses = addressesIn(output)
  // Addresses stop at 100, so at least 50 of the 150 links remain open to places.
  const places = placesIn(output).slice(0, 150 - addresses.length)
  return [...addresses, ...places].sort((one, other) => one.start - other.start)
}

function addressesIn(output: string): OutputLink[] {
  const links = new Map<string, OutputLink>()
  for (const match of output.matchAll(/https:\/\/[^\s<>"']+/g)) {
    if (links.size === 100) break
    // Trimming comes before the lookup, so an address with and without a full stop after it counts
    // as one link, placed where it first occurs.
    const address = withoutStops(match[0])
    const url = safely(() => new URL(address), null)
    // Addresses that carry a user name or password are left out.
    if (!url || url.username || url.password || links.has(address)) continue
    const request = url.hostname === 'github.com' ? /\/pull\/(\d+)/.exec(url.pathname) : null
    links.set(address, {
      kind: request ? 'pull-request' : 'url',
      url: address,
      number: request ? Number(request[1]) : null,
      start: match.index,
      end: match.index + address.length,
    })
  }
  return [...links.values()]
}

/** A sentence goes on after an address. */
function withoutStops(address: string): string {
  let end = address.length
  while ('),.;!?'.includes(address[end - 1]!)) end -= 1
  return address.slice(0, end)
}

/** "docs/guide.md:12:5" */
function placesIn(output: string): OutputLink[] {
  const links: OutputLink[] = []
  for (const word of output.matchAll(/\S+/g)) {
    const [written, path = '', line, column] = /^([\p{L}\p{M}\p{N}_./-]+):(\d+)(?::(\d+))?/u.exec(word[0]) ?? []
    // The path must end in an extension, so a time such as "12:30" is no place.
    if (!written || !/\.[\w-]+$/.test(path) || path.startsWith('./') || !isSafePath(path)) continue
    links.push({
      kind: 'file-line',
      path,
      line: Number(line),
      column: column ? Number(column) : null,
      start: word.index,
      end: word.index + written.length,
    })
  }
  return links
}
