import { addressIn } from '#rules/asks/sites-to-open'
import { escapePattern } from '#rules/phrases'
import {
  bank,
  codes,
  goesOn,
  idle,
  keys,
  leadsToNumber,
  locked,
  network,
  onlyNamed,
  opensWith,
  otherCode,
  ownKey,
  passwords,
  phrases,
  pins,
  safes,
  signsIn,
  states,
  tells,
  users,
  usesForFile,
  usesThem,
} from '#rules/safety/secret-names'

/**
 * Which words of a text are a password, or a code that opens something. People call it anything or nothing, write it
 * behind its name or before it, and in several lines: it is told by what stands beside it and by its looks.
 *
 * `told-secrets.txt` has ways of telling one, `no-secrets.txt` what looks alike. Add the sentence that went wrong there
 * first: what is struck out by mistake is lost to whoever should answer.
 */
export function secretsIn(text: string): string[] {
  const lines = text
    .replace(/```[\s\S]*?(?:```|$)/g, '\n')
    .replaceAll('`', '"')
    .split('\n')
    .filter((line) => !isProgram.test(line))
  const found = [...lines.flatMap(sentencesIn).flatMap(inSentence), ...inLines(lines)]
  // The longest first, or a part of it would stay.
  return [...new Set(found.map(bare))]
    .filter((secret) => secret.length >= 3 && !secret.includes('••'))
    .sort((one, other) => other.length - one.length)
}

/** What belongs to a secret stands near it, and in a long line each pattern would look through all of it again and again. */
function sentencesIn(line: string): string[] {
  const parts =
    line.length <= longest ? [line] : (line.match(new RegExp(`\\S{${longest},}|[^]{1,${longest}}(?=\\s|$)`, 'g')) ?? [])
  return parts
    .filter((part) => part.length <= longest && mayTell.test(part))
    .flatMap((part) => part.split(/(?<=[.!?。？！])\s+(?=\p{Lu})/u))
}
const longest = 400
/** A quick look first: most of a long text speaks of nothing like it. */
const mayTell =
  /pass|pw|mdp|wort|kenn|contrase|clave|senha|wacht|has[lł]o|пароль|key|schl|cl[ée]|chia|chave|pin|zahl|cv[cv]|c[oó]d|kod|comb|komb|number|nummer|num[eé]r|n[uú]mer|phrase|frase|wi-?fi|w-?lan|net[zw]|r[eé]seau|hotspot|router|safe|tresor|lock|fuerte|candado|coffre|cadenas|cassa|lucch|cofre|cadeado|log|sign|user|benutz|usu|utente|ident|cred|zugang|acces|melde|entra|conn|open|öffne|abr[ei]|ouvre|apri|\S@\S|[^\s\d]\S*\d|[密口解开開门門报報パ暗비用]/iu

/** Those that nobody who works on a message needs: one that is to lock a file, or to be told to guests, is part of the work. */
export function confidedIn(text: string): string[] {
  const secrets = secretsIn(text)
  if (secrets.length === 0) return secrets
  // "Create a reservation at club.example, user ann, pw …" is done there, and not with the password.
  const isSignIn = has(signsIn, text) && namesSite(text)
  if (isSignIn) return secrets
  const [first = '', ...others] = text.split(/(?<=[.!?。！？])\s+|\n/)
  if (usesForFile.test(text) || usesThem.test(first)) return []
  return secrets.filter((secret) => !others.some((part) => part.includes(secret) && usesThem.test(part)))
}

/** "ann / sunflower" and "Brook#519", as an answer to a page that asks who comes */
export function loginAlone(text: string): string[] {
  const [, user, secret = ''] = /^\s*(?:([^\s/|:,]+)\s*(?:[/|:,]|\n)\s*)?(\S{4,})\s*$/u.exec(text) ?? []
  return isStrong(secret) || (user && isPlain(secret)) ? [secret] : []
}

const namesSite = (text: string) => text.split(/\s+/).some((word) => !word.includes('@') && addressIn(word))

/** Stands in the place of a secret. */
export const struck = '••••••'

/** "My locker code is ••••••", and nothing else: whoever only tells it wants it kept. */
export function onlyTells(text: string): boolean {
  const isTold = new RegExp(
    `^[^?？\\n]{3,120}(?:[:：=是]|(?:${tells.source}))\\s*["“„«]?${struck}["”“»]?[.!。！\\s]*$`,
    'iu',
  )
  return isTold.test(text) && !has(signsIn, text) && !text.split(/\s+/).some(addressIn)
}

/** It speaks of something that people keep secret. */
export const namesSecret = (text: string): boolean =>
  [passwords, phrases, pins, codes, keys].some((names) => has(names, text)) || /[密口暗]|[门門解锁鎖][码碼]/.test(text)

/** No note is a place for them. */
export const isOfBank = (text: string): boolean => has(bank, text)

/** A plain word or number is struck out where it stands alone, and not from the middle of others. `out` holds them in turn. */
export function strikeOut(text: string, secrets: Iterable<string>): { rest: string; out: string[] } {
  const forms = Array.from(secrets, (secret) => {
    const isPlain = /^[\p{L}\d]+$/u.test(secret)
    return isPlain ? `(?<!${besideIt})${secret}(?!${besideIt})` : escapePattern(secret)
  })
  const out: string[] = []
  if (forms.length === 0) return { rest: text, out }
  const hide = (secret: string) => {
    out.push(secret)
    return struck
  }
  return { rest: text.replace(new RegExp(forms.join('|'), 'gu'), hide), out }
}

export const withoutSecrets = (text: string): string => strikeOut(text, confidedIn(text)).rest

/** Chinese has no blanks. */
const besideIt = '(?!\\p{Script=Han})[\\p{L}\\d]'

/** "const password = req.body.password;", "{ "password": "test" }", "UPDATE users SET password = 'x' WHERE id = 3" */
const isProgram =
  /[{};]\s*$|^\s*[{<]|\w\(.*\)|=>|(?<!\w)(?:SELECT|UPDATE|INSERT|CREATE|WHERE|const|let|var|import|export)\s.*[=(]|=\s*\w+\.\w+\./

interface Word {
  /** Without the quotes, brackets and stops around it. */
  word: string
  start: number
  end: number
  /** A colon or "is" stands before it. */
  isTold: boolean
  /** The sentence ends behind it, or goes on with something else. */
  isLast: boolean
}

const wordsIn = (sentence: string): Word[] => {
  const found = [...sentence.matchAll(/[^\s"“”„«»()，。；、：=]+/g)].flatMap(({ 0: raw, index }) => {
    const lead = /^(?:[:'[]|\*\*)+/.exec(raw)?.[0].length ?? 0
    const word = raw.slice(lead).replace(/[,;:.?'\]]+$|\*\*$/g, '')
    return word && !is(idle, word) ? { word, start: index + lead, end: index + lead + word.length } : []
  })
  return found.map((one, place) => {
    const before = sentence.slice(0, one.start)
    const after = sentence.slice(one.end)
    const next = found[place + 1]?.word ?? ''
    const isTold =
      /[:：=]["'“„«\s]*$/.test(before) ||
      is(tells, found[place - 1]?.word ?? '') ||
      /(?:word|code|phrase|pw|pin|key|combo|combination|login)'s\s+$/i.test(before)
    return {
      ...one,
      isTold,
      isLast: !next || /!$/.test(one.word) || /^["'”“»]?\s*[,;:.!?)，。；]/.test(after) || is(goesOn, next),
    }
  })
}

const is = (list: RegExp, said: string) => {
  const word = said.replace(/!+$/, '')
  return word.match(list)?.[0] === word
}

/** With letters, and digits or signs among them: no word, address, date, number of an order, price. */
const isStrong = (word: string) =>
  /^(?=.*\p{L})(?=.*[\d#$%&*+=@^_~!])\S{6,}$/u.test(word.replace(/!+$/, '')) &&
  !isAddress.test(word) &&
  !isNumbered.test(word)
const isAddress = /^(?:https?:\/\/\S+|(?:[\w-]+\.)+\p{L}{2,}(?:[/:?]\S*)?|\S+@[\w-]+\.[\w.-]+)$/iu
/** "VH-2207", "1Password", "15:30h", "Tarif24", "varchar(255)" */
const isNumbered =
  /^(?:\p{Lu}{1,5}[-_]?\d+|\d+[-_]?\p{L}+|\d[\d.:/-]*\p{L}{0,3}|\p{L}+\d{1,2}|\p{L}+\(\d+\)|\d[\d-]*T[\d:.]+Z?)$/u

/** "8842", "2580#", "0-7-3-9", "C4482", and no year */
const isCode = (word: string) => /^[*#]?\p{Lu}{0,2}\d(?:-?\d){2,11}\p{Lu}?[#*]?$/u.test(word)
const isYear = (word: string) => /^(?:19|20)\d\d$/.test(word)
const isPlain = (word: string) =>
  /^\S{3,}$/.test(word) && /[\p{L}\d]/u.test(word) && !isAddress.test(word) && !is(states, word) && !is(goesOn, word)

/** What a secret of that name may look like: where it is told as one, and where it merely stands near. */
interface Kind {
  name: RegExp
  when?(sentence: string): boolean
  told(word: string): boolean
  near(word: string, lead: string): boolean
}

/** "Laptop password Bluebird77", but not "the password of my iPhone15" */
const isNamedAlone = (word: string, lead: string) => /^\p{L}{5,}\d+$/u.test(word) && !little.test(lead)
const little =
  /^(?:for|of|the|my|to|on|at|in|für|von|auf|bei|d[aeiu][mnrsl]?|mein\p{L}*|del|l[ae]|el|mi|pour|mon|per|il|d[ao]|meu)$/iu

/** Also one for the train, so only its looks tell it. */
const pass = /(?<!\p{L})pass(?!\p{L})/giu

const isPassword = { told: isPlain, near: (word: string, lead: string) => isStrong(word) || isNamedAlone(word, lead) }
const isNumber = { told: isCode, near: (word: string) => isCode(word) && !isYear(word) }

const kinds: readonly Kind[] = [
  { name: passwords, ...isPassword },
  { name: keys, when: (sentence) => has(network, sentence) || ownKey.test(sentence), ...isPassword },
  { name: codes, when: (sentence) => has(locked, sentence) && !has(otherCode, sentence), ...isNumber },
  {
    name: codes,
    when: (sentence) => has(network, sentence) && !has(otherCode, sentence),
    told: (word) => isStrong(word) || /^\p{L}{4,}\d+$/u.test(word),
    near: isStrong,
  },
  { name: pins, told: (word) => isCode(word) || isStrong(word), near: isNumber.near },
  { name: safes, told: (word) => isCode(word) && word.length < 9, near: isNumber.near },
  // "The wifi at the cabin is Bergsee!2024"
  { name: network, told: isStrong, near: (word) => isStrong(word) && /\d/.test(word) && /[#$%&*+=@^_~!]/.test(word) },
  { name: pass, told: isStrong, near: () => false },
]

const has = (list: RegExp, text: string) => text.search(list) >= 0

const cardNumber = /(?<!\d)\d{4}(?:[ -]\d{4}){3}(?!\d)|(?<!\d)3[47]\d{2}[ -]\d{6}[ -]\d{5}(?!\d)/g

/** How far from its name a secret may stand, in words. */
const reach = { told: 8, near: 6 }

function inSentence(sentence: string): string[] {
  const words = wordsIn(sentence)
  const named = kinds.flatMap((kind) =>
    Array.from(sentence.matchAll(kind.name), ({ 0: name, index }) => {
      if (kind.when && !kind.when(sentence)) return []
      return besideName(sentence, words, index, index + name.length, kind)
    }).flat(),
  )
  const cards = has(pins, sentence) ? (sentence.match(cardNumber) ?? []) : []
  const [, opening = ''] = has(locked, sentence) ? (opensWith.exec(sentence) ?? []) : []
  return [...named, ...cards, opening, ...inPhrase(sentence), ...inChinese(sentence), ...signingIn(sentence, words)]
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
    if (isTold && kind.told(word) && (isStrong(word) || (isLast && !isAsked(one) && (one === told || isCode(word)))))
      return true
    const lead = behind[place - 1]?.word ?? ''
    return place < reach.near && isLast && kind.near(word, lead) && !is(leadsToNumber, lead)
  })
  // "My password for shop.example: ann, hunter2"
  const [, second] = (found && found !== behind[0] && behindName.exec(sentence.slice(found.end))) || []
  if (found) return [second ?? found.word]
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
  return value && (lead ? kind.told(value) : kind.near(value, 'a') || isStrong(value)) ? [value] : []
}

const behindName = /^\s*[,/]\s*["'“„«]?([^\s"'“”„«»,]{4,})["'”“»]?[.!]*$/u
const beginsWithName =
  /^\W*(?:(?:remember|note|merk dir|recuerda|retiens|ricorda|lembra)\s+)?(?:(?:that|dass)\s+)?(?:my|mein|mi|mon|la mia|minha)\s+(?:[\p{L}-]+\s+)?$/iu
const beforeName =
  /(?:(?<!\p{L})(it's|it is|es ist|c'est|è|é|use|nimm|usa|utilise)\s+)?["'“„«]?([^\s"'“”„«»,]{3,})["'”“»]?(?:,|\s+(?:is|ist|es|est|è|é|as|als|como|comme|come))\s+(?:(?:the|my|mein|meine|das|die|la|mi|le|mon|il|la mia|a|minha)\s+)?(?:[\p{L}-]+\s+)?$/iu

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
      /(?:密[码碼]|口令|(?:解[锁鎖]|[开開][锁鎖]|[门門]禁|[报報]警)[码碼]|PIN码?(?=[是为為改换設设])|パスワード|暗証番号|비밀번호)\s*(?:是|为|為|は|는|[:：=]|[改换換设設][成为為])?\s*["“「]?([!-~]{3,})/gu,
    ),
    ([, secret = '']) => secret,
  )
  const [, user = '', secret = ''] = /用\s*([\w.@-]+)\s*(?:和|跟|\/)\s*([!-~]{3,})\s*登/u.exec(sentence) ?? []
  return user ? [...named, secret] : named
}

/** "User ann pass sunflower", "Benutzername: anna, Passwort: sonne": behind a name, any word is one that ends there. */
function behindUser(text: string): string[] {
  const [, name = '', secret = ''] = pair.exec(text) ?? []
  // "Username text, password text" tells what a form has.
  const isSame = lettersOf(name) === lettersOf(secret)
  return secret && !isSame && !onlyNamed.test(secret) && !is(states, secret) ? [secret] : []
}
const lettersOf = (word: string) => word.toLowerCase().replace(/\P{L}/gu, '') || word

/** "As ann with Winter!2031", "ann / Brook#519 for club.example", "ann:Summer_rain", "open club.example with ann and sunflower" */
function signingIn(sentence: string, words: readonly Word[]): string[] {
  const isForSite = words.some(({ word }) => /@[\w-]+\./.test(word) || addressIn(word))
  if (!isForSite && !has(signsIn, sentence)) return []
  return words.flatMap(({ word, start, isLast }, place) => {
    const before = words[place - 1]?.word ?? ''
    if ((joining.test(before) || isMail.test(before)) && isStrong(word) && !isName.test(word)) return word
    const [, second = ''] = /^[\p{L}\d._@-]+[:/]([!-.0-9;-~]+)$/u.exec(word) ?? []
    if (isStrong(second) && !addressIn(word)) return second
    return isLast && isPlain(word) && opensAs.some((form) => form.test(sentence.slice(0, start))) ? word : []
  })
}

/** "#ffee00", "#Sommer2031", "user_id2", "node@20", "C++17" */
const isName = /^#[\p{L}\d_]+$|^[a-z\d]+(?:_[a-z]*\d*)+$|^[\w/-]+@[\d.^~]+$|^[A-Z]{1,5}(?:\+\+|_)\d+$/u
const joining = /^(?:with|and|mit|und|con|y|e|avec|et|com|met|en|z|i|\/|-)$/i
const isMail = /^\S+@[\w-]+\.[\w.-]+$/
const opensAs = [
  /(?<!\p{L})(?:open|log|sign|öffne|abre|entra|ouvre|apri|accedi|kannst du|bitte)(?!\p{L}).*\.\p{L}{2,}\s+(?:with|mit|con|avec|com)\s+[\w.@-]+\s+(?:and|und|y|et|e)\s+$/iu,
  // "Sign in at club.example (anna.k, summerrain)"
  /(?:log|sign|melde|entra|accedi|connecte).*\([\w.@-]+,\s*$/iu,
  // "My credentials are anna.k and summerrain"
  /(?:credentials|zugangsdaten|credenciales|identifiants|credenziali|credenciais).*\s(?:are|sind|son|sont|sono|são)\s+[\w.@-]+\s+(?:and|und|y|et|e)\s+$/iu,
  // "My login for club.example: ann, summerrain"
  /(?:log-?in|credentials|zugangsdaten|acceso|identifiants|credenziali|accesso)\s.*\.\p{L}{2,}\s*[:：]\s*[\w.@-]+\s*,\s*$/iu,
  // "User ann, it is summerrain"
  /(?<!\p{L})(?:user(?:name)?|login|benutzer(?:name)?|usu[aá]rio|identifiant|utente)\s+[\w.@-]+,?\s+(?:it is|it's|es ist|es|c'est|è|é)\s+$/iu,
  // "Login: ann / summerrain"
  /(?:log-?in|credentials|zugangsdaten|acceso|identifiants|credenziali|accesso)(?:\s+\S+){0,4}?\s*:\s*[\w.@-]+\s*\/\s*$/iu,
]
const leads = '(?:\\s*[:=：]\\s*|\\s+(?:is |ist |es |est |è |é )?|(?=\\w))'
const noName = '(?:and|or|with|und|oder|mit|y|o|con|et|ou|avec|e|com|can|may|must|should|will|has|to)'
const pair = new RegExp(
  `${users.source}(?:\\s+(?:for|at|für|bei|en|de|para|pour|per|no|na)\\s+\\S+)?${leads}(?!${noName}\\s)([^\\s,;，]+)[\\s,;，]+(?:(?:and|und|y|et|e)\\s+)?(?:(?:the|my|das|mein|la|mi|le|mon|il|la mia|a|minha)\\s+)?(?:${passwords.source}|${keys.source}|pass(?!\\p{L})|密码)${leads}["“„«]?([^\\s"“”„«»,;，。]{4,})(?=["”“»]?(?:$|\\s*[,;:，。.!?]|\\s+${goesOn.source}))`,
  'iu',
)

/** The site, the name and the password, one below the other, with or without a word. */
function inLines(lines: readonly string[]): string[] {
  const said = lines.map((line) => line.trim())
  return said.flatMap((line, place) => {
    const [site = '', user = ''] = [said[place - 2], said[place - 1]]
    const together = said.slice(place, place + 3).join(', ')
    const isBelow = isMail.test(user) || site.split(/\s+/).some((word) => isAddress.test(word))
    const isAlone = isBelow && /^\S+$/.test(user) && isStrong(line)
    return [...(isAlone ? [line] : []), ...(together.length <= longest ? behindUser(together) : [])]
  })
}

const bare = (word: string) => word.replace(/^['"(]+|[')"]+$/g, '').replace(/(?<=.{3})[.?:;,]+$/, '')
