import { sayingOf } from '#wishes/patterns'
import { is, said } from '#wishes/said'

const named = new RegExp(`(?<!\\p{L})(?:${sayingOf('my')})\\s(?:${sayingOf('kin')}),?\\s(\\p{L}{2,})`, 'iu')

/** "Zoé", of "les devoirs de ma fille zoé": who somebody is, told in passing. Empty for "my son tomorrow". */
export function kinNamed(text: string): string {
  const [, name = ''] = named.exec(text) ?? []
  return name && said(name).pieces.every(({ marks }) => marks.size === 0) ? name : ''
}

/** People and animals, as they are called within a family. */
export const living: string = sayingOf('kin', 'otherLiving')

const isLiving = new RegExp(`^(?:${living})$`, 'iu')
export const isKin = (word: string): boolean => isLiving.test(word)

/** "Mum's on ward 7B", "Oma kommt am Freitag": so people call their own, without "my". */
export const beginsWithKin = (text: string): boolean => first.test(text)
const first = new RegExp(`^\\W*(?:${sayingOf('otherLiving')})(?!\\p{L}{2})`, 'iu')

/** Whom else a message speaks of: "my sister", "the dog", "la de Hugo", "bei Tom", "Sam can't" */
export const othersIn = (text: string): string[] =>
  said(text).pieces.flatMap((piece, at, all) => {
    const before = all[at - 1]
    const isBehind = is(before, 'little') && !is(before, 'article', 'own', 'tells') && !forThings.test(before!.text)
    const isName = piece.marks.size === 0 && /^\p{Lu}\p{Ll}/u.test(piece.text)
    const isFirst = at === 0 && is(all[1], 'not', 'tells')
    return isKin(piece.text) || (isName && (isBehind || isFirst)) ? piece.text : []
  })
/** "Ins Museum", "im Umschlag": there is an article in it, and behind that hardly anybody's name. */
const forThings = /^(?:[ai]m|[ai]ns|aufs|fürs|vom|zu[mr]|beim)$/i
