/** Words that somebody has put into a document, and that can still be refused. */
export interface Insertion {
  /** Its first tag. */
  tag: string
  /** As XML has it, like all texts here. */
  author: string
  /** How the words look. */
  look: string
}

/** The insertion that a text stands in. Null where it stands in none, or in a part of it that can't be parted. */
export function insertionAround(xml: string, start: number, place: number): Insertion | null {
  const before = xml.slice(start, place)
  const at = before.lastIndexOf('<w:ins ')
  const inner = at < 0 ? '' : before.slice(at)
  const [tag = ''] = /^<w:ins\b[^<>]*[^/<>]>/.exec(inner) ?? []
  if (!tag || inner.includes('</w:ins>')) return null
  const run =
    /<w:r(?:\s[^<>]*)?>(?:(<w:rPr\b[^<>]*\/>|<w:rPr\b(?:(?!<\/w:rPr>)[\s\S])*<\/w:rPr>))?(?:(?!<\/?w:r[\s>])[\s\S])*$/.exec(
      inner,
    )
  const isParted = /^(?:<w:r(?:\s[^<>]*)?>(?:(?!<\/w:r>)[\s\S])*<\/w:r>|\s)*$/.test(inner.slice(tag.length, run?.index))
  if (!run || !isParted) return null
  return { tag, author: /\sw:author="([^"]*)"/.exec(tag)?.[1] ?? '', look: run[1] ?? '' }
}

/**
 * A change of words that somebody else has proposed, as the user's own proposal: in the name of a lawyer the file would say what
 * the lawyer never did. It stands within a text, which it ends and begins again.
 */
export function asOwnChange(
  { tag, look }: Insertion,
  gone: string,
  now: string,
  author: string,
  place: number,
): string {
  const date = new Date().toISOString().replace(/\.\d+/, '')
  const about = (id: number) => `w:id="${id}" w:author="${author}" w:date="${date}"`
  // No number that another change has.
  const id = 1_000_000_000 + place * 2
  const run = (name: string, text: string) => `<w:r>${look}<w:${name} xml:space="preserve">${text}</w:${name}></w:r>`
  const out = gone && `<w:del ${about(id)}>${run('delText', gone)}</w:del>`
  const put = now && `<w:ins ${about(id + 1)}>${run('t', now)}</w:ins>`
  return `</w:t></w:r>${out}</w:ins>${put}${tag}<w:r>${look}<w:t xml:space="preserve">`
}
