import { ownerIn } from '#memory/facts/about-whom'
import { allKnown, allOwed, type Known } from '#memory/facts/all-known'
import { words } from '#memory/facts/compare-facts'
import { isOneWord } from '#rules/language/titles'
import { anyOf } from '#rules/phrases'
import { once } from '#rules/worked-out-once'
import { says } from '#wishes/said'

const all = /^(?:everything|all|anything|alles|todo|tout|tutto|tudo|wszystko)(?!\p{L})|一切|全部|所有(?:事情?)?/iu

/** "About me", "that you know" and "that you have stored" */
const ofUser = new RegExp(
  `${
    anyOf(`about me, of me, on me, you know, you remember, you remembered, you learned, you learnt, you stored, you saved, you have stored,
    you have saved, you've stored, you've saved, your memory, über mich, von mir weißt, du weißt, du weisst, gemerkt, gespeichert, de mí,
    sobre mí, de mi, sabes, de moi, sur moi, sais, di me, su di me, sai, de mim, sobre mim, sabe`).source
  }|关于我|你知道|你记`,
  'iu',
)

/**
 * Whether it means all that is known of the user. "Forget all that, what is 12 x 14?" only goes on to something else. A model may
 * have written no more than "everything" of what the message says.
 */
export function isEverything(what: string, message: string = what): boolean {
  return all.test(what.trim()) && wantedIn(what).length === 0 && ofUser.test(message)
}

const wantedIn = (what: string) => telling(what.trim().replace(all, ' '))

/**
 * What is remembered under the user's words for it, and what is still to be: it would come back otherwise. "Everything about
 * my wife" is no more than her.
 */
export function knownAs(what: string): Known[] {
  const known = [...allKnown(), ...allOwed()]
  if (isEverything(what)) return known
  const wanted = wantedIn(what)
  // "Forget my birthday" leaves that of Anna, and "what I said about Anna" is known of my sister Anna.
  const isOwn = says(what, 'own')
  const isNamedOwner = (owner: string) => wanted.some((word) => isOneWord(owner, word))
  const isOther = (known: string) => {
    const owner = telling(ownerIn(known))
    return isOwn && owner.length > 0 && !owner.some(isNamedOwner)
  }
  return wanted.length === 0 ? [] : known.filter(({ text }) => isNamed(text, wanted) && !isOther(text))
}

const isNamedSo =
  /(?:called|named|name is|hei(?:ß|ss)t|se llama|s['’]appelle|si chiama|se chama|名?叫)\s*(\p{Lu}[\p{L}'’-]+(?:\s\p{Lu}[\p{L}'’-]+){0,2}|\p{Script=Han}{2,4})/u

/** "Carmen Ruiz", for "my sister", where that is remembered. */
export function nameKnownFor(whom: string, mayTell: (fact: string) => boolean = () => true): string {
  const known = says(whom, 'own') ? knownAs(whom).filter(({ text }) => mayTell(text)) : []
  return known.map(({ text }) => isNamedSo.exec(text)?.[1] ?? '').find(Boolean) ?? ''
}

/** Each telling word has to be there, so that "forget my last question about the dog" costs nobody the dog. */
function isNamed(known: string, wanted: readonly string[]): boolean {
  const there = telling(known)
  return wanted.every((word) => there.some((one) => isOneWord(one, word)))
}

const little = new Set(
  `i im ive am is are was have has had a an the my me that to of in at on for and user users s m ve told you said about thing what whatever know
  ich bin habe hab hat ist mein meine meiner meinem meinen meines mir mich der die das den dem des ein eine einen nutzer
  nutzers nutzerin dass mit zu und von gesagt was über erzählt soy tengo tiene es mi mis yo el la los las un una que de del lo usuario usuaria
  con y en se te dije sobre ce je ai dit sur mon ma mes le les
  all stored saved remember remembered learned learnt data alles du dir weißt weisst gemerkt gespeichert über sabes sabe mí tu sais sait
  retenu moi di che quello sai sa mim sabe você`.split(/\s+/),
)

/** Chinese has no blanks, so each pair of signs counts as a word. Japanese changes its script, and tells its words by that. */
function telling(text: string): string[] {
  return words(text).flatMap((word) => {
    if (kana.test(word)) return Array.from(japanese().segment(word), ({ segment }) => segment).filter(isTelling)
    if (/\p{Script=Han}/u.test(word)) return word.replace(/用户|我|的|关于|你|知道|记住/g, '').match(/../gu) ?? []
    return little.has(word) ? [] : word
  })
}
const kana = /[\p{Script=Hiragana}\p{Script=Katakana}]/u
const japanese = once(() => new Intl.Segmenter('ja', { granularity: 'word' }))
const isTelling = (word: string) => !/^\p{Script=Hiragana}+$|^(?:ユーザー|私|僕|俺|事|言)/u.test(word)
