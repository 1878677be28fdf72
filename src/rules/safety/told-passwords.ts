import { addressIn } from '#rules/pages/address-in-text'
import * as names from '#rules/safety/secret-names'
import {
  has,
  is,
  isAddress,
  isName,
  isPlain,
  isStrong,
  namesSite,
  type Word,
  wordsIn,
} from '#rules/safety/secret-shapes'

const { keys, network, passwords, pins, states, users } = names

/** "PW: moonriver", "Laptop password Bluebird77", "it's sunflower, my email password" */
export function besideNames(sentence: string, isLogin: boolean): string[] {
  const [certain, perhaps] = [[...sentence.matchAll(passwords)], [...sentence.matchAll(others)]]
  const words = certain.length + perhaps.length > 0 ? wordsIn(sentence) : []
  // "La clave del banco" is one, "la clave del éxito" is none: of others only its looks tell.
  const isOwn = has(network, sentence) || names.ownKey.test(sentence)
  return [
    ...certain.map((name) => besideName(sentence, words, name, true, isLogin)),
    ...perhaps.map((name) => besideName(sentence, words, name, isOwn, false)),
    ...Array.from(sentence.matchAll(phrase), ([, secret = '']) => secret.trim()),
    // "The password to Netflix" is that of a thing, and "a senha para entrar" says what for.
    ...Array.from(certain.length > 0 ? sentence.matchAll(changed) : [], ([, secret = '']) =>
      /^\p{Ll}+(?<![aei]r)$/u.test(secret) ? secret : '',
    ),
  ]
}
const others = new RegExp(`${keys.source}|${pins.source}|(?<!\\p{L})(?:pass|login(?= to ))(?!\\p{L})`, 'giu')
/** "Passphrase: correct horse battery" */
const phrase = new RegExp(
  `${names.phrases.source}(?:\\s+[\\p{L}-]+){0,4}?\\s*(?:[:=]|\\s(?:is|ist|lautet|es|est|è|é))\\s*["“„«]?([^"”“»,.]{6,})`,
  'giu',
)
/** "I changed my mail password to sunflower": where the sentence goes on, it says what for. */
const changed = new RegExp(
  `(?<!\\p{L})(?:changed|set|habe?|haben|cambi\\p{L}+|mudei|troquei)\\s(?:\\S+\\s){0,4}?${names.passwords.source}\\s(?:\\S+\\s){0,3}?(?:to|auf|a|para|pra)\\s["“„«]?(\\p{L}{4,})(?=["”“»]?\\s*(?:[.,!;]|$|(?:um)?ge(?:änder|setz|stell)t|${names.idle.source}|yesterday|gestern|ayer|ontem))`,
  'giu',
)

/** Where it is told as a password, any word may be one. */
function besideName(
  sentence: string,
  words: readonly Word[],
  name: RegExpExecArray,
  isAny: boolean,
  isLogin: boolean,
): string {
  const before = sentence.slice(0, name.index)
  const end = name.index + name[0].length
  if (names.onlyNamed.test(sentence.slice(end))) return ''
  const behind = words.filter(({ start }) => start >= end).slice(0, reach)
  // "My password is wrong. My name is Ann": only what is told of the password itself may be any word.
  const told = behind.find(({ isTold }) => isTold)
  // "Guest wifi, password lakeview", "remember my password hunter", "dass mein Kennwort Sommerregen lautet"
  const isAlone =
    (behind.length === 1 || /^(?:ist|lautet|war)$/.test(behind[1]?.word ?? '')) &&
    (isBegun.test(before) ||
      (isAlong.test(before) && namesSite(before)) ||
      (/[,(/]\s*(?:(?:the|my|das|mein|la|mi|le|mon|il|a|minha)\s+)?$/i.test(before) &&
        (has(network, before) || namesSite(before))))
  const found = behind.find((one) => {
    const { word, isTold, isLast } = one
    if (isStrong(word)) {
      const isOdd = isMade.test(word) && !isName.test(word)
      return isTold || (isAny && isOdd) || (isLast && (isAny ? !/^[a-z_]+$/.test(word) : isOdd))
    }
    // "Is my password safe?"
    if (!isAny || !isLast || /^["'”“»]?\s*[?？]/.test(sentence.slice(one.end))) return false
    // "Log in at club.example as ann, password sunflower, and …"
    const isNext = isLogin && /^[\s"'“„«]*$/.test(sentence.slice(end, one.start))
    if ((one === told || isAlone || isNext) && isPlain(word)) return true
    return /^(?:\p{L}{5,}\d+|\d{8,})$/u.test(word) && !ofOther.test(sentence.slice(0, one.start))
  })
  // "My password for shop.example: ann, hunter2", but not "… is hunter2, thanks"
  const isPair = found && found !== behind[0] && !isSaid.test(sentence.slice(0, found.start))
  const [, inPair = ''] = (isPair && isSecond.exec(sentence.slice(found.end))) || []
  if (found) return isAny && isPlain(inPair) ? inPair : found.word
  // "7391 ist meine PIN", "it's sunflower, my email password"
  const [, lead = '', value = ''] = beforeName.exec(before) ?? []
  return isStrong(value) || (lead && isAny && isPlain(value)) ? value : ''
}
const reach = 8
const isBegun =
  /^\W*(?:(?:remember|note|merk dir|recuerda|retiens|ricorda|lembra)\s+)?(?:(?:that|dass)\s+)?(?:my|mein|mi|mon|la mia|minha)\s+(?:[\p{L}-]+\s+)?$/iu
/** "At club.example with ann and the password sunflower" */
const isAlong =
  /(?<!\p{L})(?:and|with|und|mit|y|con|et|avec|e|com)\s+(?:(?:the|my|das|mein|dem|la|mi|le|mon|il|a|minha)\s+)?$/iu
/** "Sail!2026" is no word of a sentence. */
const isMade = /^(?=.*\p{L})(?=.*(?:\d|\p{L}[!$%+?][\p{L}\d])).*[_!#$%&*+=@^~?]/u
const isSaid = new RegExp(`${names.tells.source}\\s+["'“„«]*$`, 'iu')
const isSecond = /^\s*[,/]\s*["'“„«]?([^\s"'“”„«»,]{4,})["'”“»]?[.!]*$/u
const beforeName =
  /(?:(?<!\p{L})(it's|it is|es ist|c'est|è|é|use|nimm|usa|utilise|with|mit|con|avec|com)\s+)?["'“„«]?([^\s"'“”„«»,]{3,})["'”“»]?(?:,|\s+(?:is|ist|es|est|è|é|as|als|como|comme|come|de))\s+(?:(?:the|my|mein|meine|das|die|la|mi|le|mon|il|la mia|a|minha)\s+)?(?:[\p{L}-]+\s+)?$/iu
/** "The password of my iPhone15", "the wifi is called Lakehouse22" */
const ofOther =
  /(?:(?<!\p{L})(?:an?|for|of|the|my|to|on|at|für|von|auf|bei|eine?n?|mein\p{L}*|d[aeiu][mnrsl]?|del|l[ae]|el|mi|une?|um|uma|pour|mon|per|il|d[ao]|meu|called|named|hei(?:ß|ss)t(?: jetzt)?|llama|(?:s['’])?appelle|chiama|chama|ssid|rete|rede|red|netz|network)|[叫連连])[:\s"“„«]*$/iu

/** "As ann with Winter!2031", "t.leroux ⏎ Biscotte77!", "open club.example with ann and sunflower" */
export function behindUser(message: string, words: readonly Word[]): string[] {
  const hasMail = words.some(({ word }) => isMail.test(word))
  const isForSite = hasMail || words.some(({ word }) => addressIn(word))
  // "The user's boss is Ann, ann@lake.example (Gmail)": so facts are told.
  const said = message.replace(/(?<!\p{L})the user['’]s\s/giu, '')
  const isSignIn = has(names.signsIn, said) || has(users, said)
  const found = words.flatMap((one) => {
    const place = { ...placeOf(one, message), hasMail, isForSite, isSignIn }
    return isMadeBehind(one.word, place) || isWordBehind(one, place) ? one.word : []
  })
  const [, secret = ''] = (isSignIn && pair.exec(message)) || []
  return secret && !is(states, secret) ? [...found, secret] : found
}

/** Who may be the user before a word, and what joins the two. */
function placeOf({ word, start }: Word, message: string) {
  const before = message.slice(Math.max(0, start - 100), start)
  const [beside = '', user = '', joint = ''] = joined.exec(before) ?? []
  // "Windows 11 (beta)" and "page 12 / Bern" name none.
  const isUser = /[\d._@]/.test(user) && /\p{L}|\d{5}/u.test(user)
  // "Log in to club.example (ann, …)", but "club.example: ann.lee (…)"
  const isSite = namesSite(user) && !namesSite(before.slice(0, -beside.length))
  const isSplit = /[/|]|:$/.test(joint) || (joint.includes('(') && !isSite)
  return { before, behind: message.slice(start + word.length), user, joint, isUser, isSplit }
}
/** With what the whole message is about */
type Place = ReturnType<typeof placeOf> & Record<'hasMail' | 'isForSite' | 'isSignIn', boolean>

/** What is no word of a sentence needs little around it to be a password. */
function isMadeBehind(word: string, place: Place): boolean {
  const { user, joint } = place
  const isOdd = /[!#$%&*+?^~]/.test(word) && !isAddress.test(word)
  const isStrange = (isStrong(word) || (isOdd && isMade.test(word))) && !isName.test(word)
  // "Netflix: ann@lee.example / Popcorn99"
  if (isMail.test(user)) return isStrange || (/^\s*[/|:]\s*$/.test(joint) && /^\p{L}{4,}\d{2,}$/u.test(word))
  return isStrange && (joint.trim() ? isMadeJoined(word, isOdd, place) : isOdd && isMadeBeside(word, place))
}

/** With nothing between them */
function isMadeBeside(word: string, place: Place): boolean {
  const { before, behind, joint, isUser, hasMail, isForSite, isSignIn } = place
  // "Pilates at club.example ⏎ ann.k pane&olio!"
  const isOwnLine = /(?:^|\n)\s*\S+ $/.test(before) && /^(?:\n|$)/.test(behind)
  if (isOwnLine && isUser && isForSite) return true
  // "Student portal ⏎ ann.k ⏎ Brook#519", "sign me in: ann.k Brook#519"
  const isBelow = joint.includes('\n') && (isUser || isForSite)
  return /\d/.test(word) && (isSignIn || hasMail || isBelow)
}

function isMadeJoined(word: string, isOdd: boolean, place: Place): boolean {
  const { user, joint, isUser, isSplit, isForSite, isSignIn } = place
  if (isSignIn ? isUser || isOdd || isSplit : isForSite && isOdd) return true
  // "Elternportal: ann / Fuchsbau_9", "member 4471829 and badger&sons1"
  const isPair = /\s\/\s/.test(joint) || (isOdd && /\d{6}/.test(user))
  return isPair && /\p{L}{4}/u.test(word) && isMade.test(word)
}

/** Any other word is one only where somebody signs in, or a site has its user before it. */
function isWordBehind({ word, isLast }: Word, place: Place): boolean {
  const { before, user, joint, isUser, isSplit, isForSite, isSignIn } = place
  // "Entro con paco.rivas y MiPerraLuna3"
  if (isSignIn && isUser && joint.trim() && isCoined.test(word)) return true
  if (!isLast || !isPlain(word) || has(passwords, word)) return false
  if (isSignIn && isUser && isSplit) return true
  const [asOne, isListed] = (isForSite && asUser.exec(before)) || []
  // Where nobody signs in, "trains.example: Bern, Basel" lists what is looked for, and "with Tom and Anna" names people.
  const isList = isListed && !joint.includes('/')
  const arePeople = [user, word].every((one) => /^\p{Lu}\D*$/u.test(one))
  return Boolean(asOne) && (isSignIn || !(isList || arePeople))
}
const isCoined = /^\p{L}+(?:\p{Ll}\p{Lu}\p{L}*|\.\p{Lu}\p{L}+)\d*$/u
const isMail = /^\S+@[\w-]+\.[\w.-]+$/
const and = "and|und|y|e|et|en|i|then|dann|luego|después|puis|poi|depois|dan|it['’]s|c['’]est"
const joined = new RegExp(
  `([\\w.@+-]+)["'”“»]?(\\s*[/|,，:+(-]\\s*|\\s*[和跟]\\s*|,?(?:\\s+(?:with|mit|con|avec|com|met|${and})){1,3}\\s+|\\s*)["“„«]?$`,
  'iu',
)
const asUser = new RegExp(
  `(?:^|\\s)[\\w-]+\\.\\p{L}{2,}(?!\\S*@)(?:(\\S*?(?:\\s+(?!(?:${and})\\s)[^\\s:：(]+){0,3}\\s*[:：(]|.*(?<!\\p{L})(?:are|sind|son|sont|sono|são)\\s)|.*(?<!\\p{L})(?:with|using|mit|con|avec|com)\\s)\\s*[\\w.@-]+(?:\\s*[,/]\\s*|\\s+(?:${and})\\s+)["“„«]?$|用\\s*[\\w.@-]+\\s*[和跟]\\s*$`,
  'iu',
)
const leads = '(?:\\s*[:=：]\\s*|\\s+(?:is |ist |es |est |è |é )?|(?=\\w))'
/** "User ann pass sunflower", "Benutzername: anna, Passwort: sonne": behind a name, any word is one that ends there. */
const pair = new RegExp(
  `${users.source}(?:\\s+(?:for|at|für|bei|en|de|para|pour|per|no|na)\\s+\\S+)?${leads}(?!(?:must|may|will|has|${names.goesOn.source})\\s)[^\\s,;，]+[\\s,;，]+(?:(?:and|und|y|et|e)\\s+)?(?:(?:the|my|das|mein|la|mi|le|mon|il|la mia|a|minha)\\s+)?(?:${passwords.source}|${keys.source}|(?:pass|code|codice|código|pin)(?!\\p{L})|it(?=['’]?s| is))${leads}["“„«]?([^\\s"“”„«»(),;:，。]{3,}[^\\s"“”„«»(),;:，。.?])(?=["”“»]?(?:$|\\s*[),;:，。.!?\\n]|\\s+${names.goesOn.source}))`,
  'iu',
)

/** "The wifi at the cabin is Bergsee!2024", "wifi at mum's: ⏎ BT-Hub-X9K2 ⏎ frostypanda61" */
export function ofNetwork(message: string, words: readonly Word[]): string[] {
  if (!has(network, message)) return []
  const [, plain = ''] = below.exec(message) ?? spelt.exec(message) ?? inWord.exec(message) ?? []
  // The name of the network stands before it.
  const key = words.findLast(({ word, start, isTold, isLast }) => {
    const before = message.slice(Math.max(0, start - 60), start)
    if (!isLast || ofOther.test(before) || isItsName.test(before) || has(names.otherCode, before)) return false
    const isWith = /(?:(?<!\p{L})(?:with|mit|avec|con|com|met)\s|\n\s*)$/iu.test(before)
    return isKey(word) ? isTold || isWith || isNear.test(before) : isWith && /^(?:\d{8,}|\p{Ll}{15,})$/u.test(word)
  })
  return [plain || (key?.word ?? '')]
}
/** "The wifi name at the cabin is Gull7" tells what everybody near it sees. */
const isItsName = new RegExp(
  `(?:(?<!\\p{L})(?:names?|nom|nombre|nome|ssid)(?!\\p{L})|名[称稱字]?)[^,.;!?\\n]{0,40}?(?:[:：]|${names.tells.source})\\s*["'“„«]*$`,
  'iu',
)
/** "Moosetracks55" and "lemon-tart-inn", but no "FritzBox7590" */
const isKey = (word: string) =>
  !/^(?:iphone|ipad|galaxy|windows|playstation|fritz|speedport|livebox|vodafone|wi-?fi|wlan|end-to)/i.test(word) &&
  (/^(?:\p{L}{4,}\d+|\p{L}+(?:-\p{L}+){2,})$/iu.test(word) ||
    (isStrong(word) && /\p{Ll}{4}|(?=.*\p{Ll}).*[_!#$%&*+?^~]/u.test(word)))
const isNear = new RegExp(`${network.source}[^,.;!?\\n]{0,40}$`, 'iu')
const below = new RegExp(
  `${network.source}[^:：\\n]{0,40}[:：]\\s*\\n\\s*\\S+\\s*\\n\\s*([^\\s:]{6,})\\s*(?:$|\\n\\s*\\S+\\s+\\S)`,
  'iu',
)
/** "… is rubberduckie, all lower case" */
const spelt =
  /([^\s,:]{5,}),?\s+\(?(?:all (?:in )?(?:lower|small|caps|one)|lower ?case|one word|no spaces|alles (?:klein|zusammen)|klein ?geschrieben|zusammengeschrieben|ohne leer|todo (?:junto|en min)|en min|sin espacios|tout (?:attaché|en min)|sans espace|tutto (?:attaccato|min)|senza spazi|tudo (?:junto|min)|sem espaço)/iu
const inWord = /(?:(?:the word|das wort|la palabra|la parola|a palavra) (?:is|ist|es|è|é) |输入?\s*)([!-~]{5,})/iu
