import type { Paragraph } from '#files/office/paragraphs'

/** What a line counts by: "§ 4 Damages" follows "§ 3 Duties", and "2.3 Costs" follows "2.2 Time". */
const counted = /^(\P{N}{0,12}?(?:\d+\.)*)(\d{1,3})([.):]?)\s/u
/** It ends like a sentence, or is too long to be a heading. */
const isText = (line: string) => /[.!?:;。！？]["”»)]?$/.test(line.trim()) || line.length > 100
const isListed = /<w:numPr\b|<w:pStyle w:val="List/

/**
 * Which paragraph a new one looks like: usually the one behind which it comes. But the next section gets a heading like the
 * last one, and what is written below a heading looks like the text below others.
 */
export function likeOf(
  line: string,
  before: Paragraph,
  all: readonly Paragraph[],
  xmlOf: (paragraph: Paragraph) => string,
  isHeading: (paragraph: Paragraph) => boolean,
): Paragraph {
  const [, kind, number, sign] = counted.exec(line) ?? []
  const needsText = isHeading(before) && isText(line)
  if (number === undefined && !needsText) return before
  const free = all.filter(({ row }) => !row)
  const near = free.toSorted((one, other) => Math.abs(one.start - before.start) - Math.abs(other.start - before.start))
  const next = near.find(({ text }) => {
    const [, ownKind, own, ownSign] = counted.exec(text) ?? []
    return ownKind === kind && ownSign === sign && Math.abs(Number(own) - Number(number)) === 1
  })
  if (next || !needsText) return next ?? before
  const texts = near.filter((one) => !isHeading(one) && !isListed.test(xmlOf(one)))
  return texts.find((one) => isHeading(free[free.indexOf(one) - 1] ?? one)) ?? texts[0] ?? before
}
