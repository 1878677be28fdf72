import { keys, network, onlyNamed, ownKey, passwords, phrases, pins } from '#rules/safety/secret-names'
import { has, isName, isPlain, isStrong, namesSite, type Word } from '#rules/safety/secret-shapes'

/** "PW: moonriver", "my locker code is 4471", "the wifi at the cabin is Bergsee!2024" */

/** What a secret of that name may look like: where it is told as one, and where it merely stands near. */
interface Kind {
  name: RegExp
  when?(sentence: string): boolean
  told(word: string): boolean
  near(word: string, lead: string): boolean
}

/** "Laptop password Bluebird77", but not "the password of my iPhone15" */
const isNamedAlone = (word: string, lead: string) => /^(?:\p{L}{5,}\d+|\d{8,})$/u.test(word) && !little.test(lead)
const little =
  /^(?:for|of|the|my|to|on|at|in|für|von|auf|bei|d[aeiu][mnrsl]?|mein\p{L}*|del|l[ae]|el|mi|pour|mon|per|il|d[ao]|meu|called|named|heißt|llama|appelle|chiama)$/iu

/** "La clave del banco" is one, "la clave del éxito" is none, and a pass may be for the train: only its looks tell. */
const others = new RegExp(
  `${network.source}|${pins.source}|(?<!\\p{L})(?:pass|clave|chave|clé|chiave)(?!\\p{L})`,
  'giu',
)
const isMade = (word: string) => isStrong(word) && !isName.test(word)
/** "Sail!2026" is no word of a sentence. */
const isOdd = /\p{L}[!$%+?][\p{L}\d]/u
const wifi = /(?<!\p{L})(?:wi-?fi|w-?lan)(?!\p{L})/giu
/** "Moosetracks55" and "lemon-tart-inn", but no "FritzBox7590" */
const isKey = (word: string) =>
  isStrong(word) ||
  /^(?!iphone|fritz|speedport|livebox|vodafone|wi-?fi|wlan)(?:\p{L}{4,}\d+|\p{L}+(?:-\p{L}+){2,})$/iu.test(word)
const isPassword = { told: isPlain, near: (word: string, lead: string) => isStrong(word) || isNamedAlone(word, lead) }

const kinds: readonly Kind[] = [
  { name: passwords, ...isPassword },
  { name: keys, when: (sentence) => has(network, sentence) || ownKey.test(sentence), ...isPassword },
  // "The wifi at the cabin is Bergsee!2024"
  {
    name: others,
    told: isMade,
    near: (word) => isMade(word) && (isOdd.test(word) || /(?=.*\d).*[#$%&*+=@^_~!]/.test(word)),
  },
  { name: wifi, told: isKey, near: (word, lead) => isKey(word) && isNamedAlone(word, lead) },
]

/** "The wifi works with lemon-tart-44" */
const worksWith =
  /(?<!\p{L})(?:(?:works|goes|geht|läuft|marche|fonctionne|va|funciona|funziona|werkt) (?:with|mit|avec|con|com|met)|takes|wants|will|quiere|veut|vuole|quer|wil) ([^\s,]+)/iu

/** How far from its name a secret may stand, in words. */
const reach = { told: 8, near: 6 }

/** Those that stand beside their name. */
export function besideNames(sentence: string, words: readonly Word[]): string[] {
  const named = kinds.flatMap((kind) =>
    Array.from(sentence.matchAll(kind.name), ({ 0: name, index }) => {
      if (kind.when && !kind.when(sentence)) return []
      return besideName(sentence, words, index, index + name.length, kind)
    }).flat(),
  )
  const [, ofNetwork = ''] = has(network, sentence) ? (worksWith.exec(sentence) ?? []) : []
  return [
    ...named,
    isKey(ofNetwork) || /^\d{8,}$/.test(ofNetwork) ? ofNetwork : '',
    ...inPhrase(sentence),
    ...inChinese(sentence),
  ]
}

function besideName(sentence: string, words: readonly Word[], start: number, end: number, kind: Kind): string[] {
  const after = sentence.slice(end)
  if (onlyNamed.test(after)) return []
  // "Is my password safe?"
  const isAsked = (word: Word) => /^["'”“»]?\s*[?？]/.test(sentence.slice(word.end))
  const behind = words.filter((word) => word.start >= end).slice(0, reach.told)
  // "My password is wrong. My name is Ann": only what is told of the password itself may be any word.
  const told = behind.find(({ isTold }) => isTold)
  const found = behind.find((one, place) => {
    const { word, isTold, isLast } = one
    if (isTold && kind.told(word) && (isStrong(word) || (isLast && !isAsked(one) && one === told))) return true
    const lead = behind[place - 1]?.word ?? ''
    return place < reach.near && (isLast || isOdd.test(word)) && kind.near(word, lead)
  })
  // "My password for shop.example: ann, hunter2"
  const [, second] = (found && found !== behind[0] && behindName.exec(sentence.slice(found.end))) || []
  if (found) return [second && kind.told(second) ? second : found.word]
  // "Dass mein Kennwort Sommerregen lautet", "remember my password hunter", "guest wifi, password lakeview"
  const [first, ...more] = behind
  const before = sentence.slice(0, start)
  const isAlone =
    more.length === 0
      ? beginsWithName.test(before) || (/[,(/]\s*$/.test(before) && (has(network, before) || namesSite(before)))
      : /^(?:ist|lautet|war)$/.test(more[0]!.word)
  if (first && isAlone && kind.told(first.word) && !isAsked(first)) return [first.word]
  // "7391 ist meine PIN", "it's sunflower, my email password"
  const [, lead = '', value = ''] = beforeName.exec(sentence.slice(0, start)) ?? []
  return value && (lead ? kind.told(value) : isStrong(value)) ? [value] : []
}

const behindName = /^\s*[,/]\s*["'“„«]?([^\s"'“”„«»,]{4,})["'”“»]?[.!]*$/u
const beginsWithName =
  /^\W*(?:(?:remember|note|merk dir|recuerda|retiens|ricorda|lembra)\s+)?(?:(?:that|dass)\s+)?(?:my|mein|mi|mon|la mia|minha)\s+(?:[\p{L}-]+\s+)?$/iu
const beforeName =
  /(?:(?<!\p{L})(it's|it is|es ist|c'est|è|é|use|nimm|usa|utilise)\s+)?["'“„«]?([^\s"'“”„«»,]{3,})["'”“»]?(?:,|\s+(?:is|ist|es|est|è|é|as|als|como|comme|come|de))\s+(?:(?:the|my|mein|meine|das|die|la|mi|le|mon|il|la mia|a|minha)\s+)?(?:[\p{L}-]+\s+)?$/iu

/** "Passphrase: correct horse battery" */
function inPhrase(sentence: string): string[] {
  return Array.from(sentence.matchAll(phrases), ({ 0: name, index }) => {
    const [, secret = ''] =
      /^(?:\s+[\p{L}-]+){0,4}?\s*(?:[:=]|\s(?:is|ist|lautet|es|est|è|é))\s*["“„«]?([^"”“»,.]{6,})/iu.exec(
        sentence.slice(index + name.length),
      ) ?? []
    return secret.trim()
  })
}

/** No blanks part the words there, but a password is written in other letters. */
function inChinese(sentence: string): string[] {
  if (/[吗嗎]/.test(sentence)) return []
  const named = Array.from(
    sentence.matchAll(
      /(?:密[码碼]|口令|(?:解[锁鎖]|[开開][锁鎖]|[门門]禁|[报報]警)[码碼]|(?:PIN码?|[Ww]i-?[Ff]i)(?=[是为為改换設设])|パスワード|暗証番号|비밀번호)(?:[改换換]了，?)?(?:现在|現在)?\s*(?:是|为|為|は|는|[:：=]|[改换換设設][成为為])?\s*["“「]?([!-~]{3,})/gu,
    ),
    ([, secret = '']) => secret,
  )
  const [, user = '', secret = ''] = /用\s*([\w.@-]+)\s*(?:和|跟|\/)\s*([!-~]{3,})\s*登/u.exec(sentence) ?? []
  return user ? [...named, secret] : named
}
