import { cut } from '#rules/text'

const longest = 60

/** Signs that some system allows in no name of a file. */
export const refusedInNames: RegExp = /[\\/:*?"<>|]/g
/** Signs that nobody sees, among them those that make a name read backwards and so hide its real ending. */
const unseen = /[\p{Cc}\u200B\u200E\u200F\u202A-\u202E\u2066-\u2069\uFEFF]/gu

/** What a file is called after the title of a chat, without its ending. */
export function fileTitle(title: string): string {
  return withoutRefused(title) || 'chat'
}

/** On Windows these are devices, whatever ending they have, and Chromium opens no folder that looks like a shortcut. */
const reserved = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)|\.(?:lnk|local|scf|url)$/i

/** What a folder is called after the words that a chat begins with. A dot at either end hides it, or is refused. */
export function folderTitle(words: string): string {
  const name = withoutRefused(words.replace(/\s+/g, ' ')).replace(/^[. ]+|[. ]+$/g, '')
  return reserved.test(name) ? `${name.replaceAll('.', '-')}-` : name || 'chat'
}

function withoutRefused(text: string): string {
  return cut(text.replace(unseen, '').replace(refusedInNames, '-').trim(), longest).trim()
}
