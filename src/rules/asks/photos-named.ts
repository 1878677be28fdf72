import { ordinalIn } from '#rules/asks/follow-ups'

/** Which of several photos an order speaks of. */
export interface PhotosNamed {
  /** "The first and the third", as 1 and 3. The last is -1. */
  places: number[]
  isAll: boolean
  /** The one that wasn't changed just now. */
  isOther: boolean
  /** It speaks of one alone, and only the user knows which: "the one with the dog". */
  isOne: boolean
}

const article =
  "the|only|just|my|das|die|der|den|dem|nur|bloß|la|el|lo|le|il|les|los|las|solo|sólo|seulement|que|soltanto|[ao](?= (?:prim|seg|terc|[uú]lt))|só|apenas|l'"
const pictures = 'photos?|pictures?|images?|pics?|fotos?|bild(?:er)?|fotografías?|im[aá]gen(?:es)?|imagem|immagine'
/** "First crop it" tells when, and "a second time" how often. */
const byPlace = new RegExp(
  `(?<!\\p{L})(?:(?:${article}) ?(?<=[ ']))+(?:(?:${pictures}) )?(?!top)[\\p{L}\\d]+(?! (?:times?|mal|vez|fois|volta))(?!\\p{L})|第[一二三四五](?=[张幅个])|最后一(?=[张幅个])`,
  'giu',
)
const byNumber = new RegExp(
  `(?<!\\p{L})(?:${pictures}|number|nummer|número|numéro|numero|nr\\.?|no\\.?) ?#?([1-9])(?![\\d%°]| ?(?:px|pixels?|times)(?!\\p{L}))|#([1-9])(?!\\d)|第([1-9])(?=[张幅个])`,
  'giu',
)
const all =
  /(?<!\p{L})(?:both|all|each|every|beiden?|alle|jedes|amb[ao]s|l[ao]s dos|tod[ao]s|(?:tou)?te?s les deux|toutes|entramb[ei]|tutt[ei]|as duas|os dois)(?!\p{L})|两[张个幅]|都|全部|所有/iu
const other =
  /(?<!\p{L})(?:the other|das andere|die andere|l[ao] otr[ao]|el otro|l'autre|l'altr[ao]|a outra|o outro)(?!\p{L})|另一?[张个幅]/iu
const one =
  /(?<!\p{L})(?:th(?:e|is|at) one|(?:only|just) (?:one|this|that)|one of (?:them|the|these|those)|nur (?:eine?s?|dieses|das)|ein(?:e?s)? (?:davon|der|von)|(?:das|die)(?:jenige)? (?:mit|von)|(?:la|el) (?:del?|que|con)|(?:sol[oa] |sólo )?un[ao] de|celle (?:avec|de|où)|(?:seulement )?une (?:des|de)|solo una|quella (?:con|di)|(?:só )?uma d(?:as|elas))(?!\p{L})|只.{0,4}[一这那][张个幅]|其中一/iu

export function photosNamed(text: string): PhotosNamed {
  const said = text.replaceAll('’', "'")
  const isOther = other.test(said)
  const ordinals = Array.from(said.matchAll(byPlace), ([words]) => ordinalIn(words) ?? [])
  const numbers = Array.from(said.matchAll(byNumber), ([, ...found]) => Number(found.find(Boolean)))
  const places = [...new Set([...ordinals, ...numbers].flat())]
  const isAll = all.test(said)
  return { places, isAll, isOther, isOne: !isAll && !isOther && places.length === 0 && one.test(said) }
}

/** The rest of an order, once it is known which photos it speaks of. */
export function withoutPhotosNamed(text: string): string {
  const said = text.replaceAll('’', "'").replace(byPlace, (words) => (ordinalIn(words) ? ' ' : words))
  return [byNumber, all, other].reduce((rest, pattern) => rest.replace(pattern, ' '), said)
}
