import { unseenAnyhow } from '#rules/pages/shown-in-mail'

/** What a text says for programs alone, part by part, and what is left for whoever opens it. */
export interface Parts {
  unseen: string[]
  shown: string
}

/**
 * Of a page or a note. Pages are full of such words, and hardly any of them matter: only whoever tells something out of them has to say so. Null
 * for all other files, whose readers look for hidden words themselves.
 */
export function partsOfText(name: string, text: string): Parts | null {
  if (!/\.(?:html?|md|markdown|svg)$/i.test(name)) return null
  const [first = '', ...others] = text.split('<!--')
  const notes = others.map((one) => one.split('-->', 1)[0]!)
  const rest = [first, ...others.map((one) => one.split('-->').slice(1).join('-->'))].join(' ')
  if (/\.(?:md|markdown)$/i.test(name)) return { unseen: notes, shown: rest }
  const { unseen, shown } = unseenAnyhow(rest)
  const said = Array.from(rest.matchAll(inTags), ([, words = '']) => words)
  return { unseen: [...notes, ...unseen, ...said], shown: shown.replace(/<[^<>]*>/g, ' ') }
}

/** For search engines, and for those who can't see a picture */
const inTags = /\s(?:alt|aria-label|content|title)="([^"<>]{10,500})"/gi
