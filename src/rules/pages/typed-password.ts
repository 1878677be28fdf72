import { onlyNamed, secretNames } from '#rules/safety/secret-names'

/**
 * Some users write their password into what they ask for. Nobody who works on it needs it, as passwords are typed in the
 * page. It is told by what stands beside it and by its looks, since people call it anything, or nothing: "as ann with
 * Winter!2031". One that is to be handed on, as that of a wireless network, stays.
 */
export function withoutPassword(text: string): string {
  return strike(text, passwordsIn(text))
}

/** A plain word or number is struck out where it stands alone, and not from the middle of others. */
export function strike(text: string, secrets: Iterable<string>): string {
  return [...secrets].reduce((rest, secret) => {
    const isPlain = /^[\p{L}\d]+$/u.test(secret)
    const found = isPlain ? new RegExp(`(?<!${besideIt})${secret}(?!${besideIt})`, 'gu') : secret
    return rest.replaceAll(found, '••••••')
  }, text)
}

/** Chinese has no blanks. */
const besideIt = '(?!\\p{Script=Han})[\\p{L}\\d]'

/** The longest first, or a part of it would stay. */
export function passwordsIn(text: string): string[] {
  const found = text.split(/\n|(?<=[.!?。？！])\s+(?=\p{Lu})/u).flatMap((sentence) => {
    if (handedOn.test(sentence)) return []
    const words = [...sentence.matchAll(/[^\s"“”„«»,;，。；]+/g)].map(({ 0: word, index }) => ({ word, index }))
    return [...beside(sentence, words), ...behindUser(sentence), ...whenSigningIn(sentence, words)]
  })
  return [...new Set(found)].sort((one, other) => other.length - one.length)
}

interface Word {
  word: string
  index: number
}

/** How far from its name a password may stand, in words. */
const near = 4

/** "pw: Moss_5519x", "my PIN is 7391", "Moss_5519x is my password" */
function beside(sentence: string, words: readonly Word[]): string[] {
  const names = [
    ...sentence.matchAll(new RegExp(`${secretNames.source}|密码|密碼|(?:passwort|kennwort)(?!\\p{L})`, 'giu')),
  ]
  return names.flatMap(({ 0: name, index }) => {
    const end = index + name.length
    const after = sentence.slice(end)
    if (onlyNamed.test(after)) return []
    // After a colon anything is one, however plain.
    const told = /^\s*[:=：]\s*["'“„«]?([^\s"'“”„«»,;，。；]{3,})|^是([^\s,;，。；]{4,})/u.exec(after)
    const value = told?.[1] ?? told?.[2] ?? ''
    if (told) return ofCode.test(value) ? [] : trimmed(value)
    const isPin = /pin|code|código|zahl|cv[vc]/i.test(name)
    const isOne = ({ word }: Word) =>
      isSecret(word) || (isPin && /^\d{4,8}[.!?]?$/.test(word) && !/^(?:19|20)\d\d/.test(word))
    const one =
      words
        .filter((word) => word.index >= end)
        .slice(0, near)
        .find(isOne) ??
      words
        .filter((word) => word.index + word.word.length <= index)
        .slice(-near)
        .find(isOne)
    return one ? trimmed(one.word) : []
  })
}

/** "password: string", "password = req.body.password" */
const ofCode =
  /^(?:string|str|text|null|none|true|false|undefined)(?!\p{L})|^(?:req|request|this|self|document|process|window|props|event|form|data|body)\.|^\w+\(/iu

/**
 * "User ann pass sunflower", "Benutzername: anna, Passwort: sonne": behind a name, any word is one that ends there. "Username
 * text, password text" tells what a form or a table has.
 */
function behindUser(sentence: string): string[] {
  const [, name = '', secret = ''] = pair.exec(sentence) ?? []
  const isSame = lettersOf(name) === lettersOf(secret)
  return secret && !isSame && !onlyNamed.test(secret) ? [trimmed(secret)].flat() : []
}
const lettersOf = (word: string) => word.toLowerCase().replace(/\P{L}/gu, '') || word
const leads = '(?:\\s*[:=：]\\s*|\\s+(?:is |ist |es |est |è |é )?|(?=\\w))'
const noName = '(?:and|or|with|und|oder|mit|y|o|con|et|ou|avec|e|com|can|may|must|should|will|has|to)'
const goesOn = '(?:and|on|at|in|for|to|und|bei|auf|für|y|en|para|et|sur|pour|e|su|per|em|please|bitte)'
const pair = new RegExp(
  `(?<!\\p{L})(?:(?:user(?:name)?|login|benutzer(?:name)?|usuario|usu[áa]rio|utilisateur|identifiant|utente)(?!\\p{L})|账号|用户名)${leads}(?!${noName}\\s)([^\\s,;，]+)[\\s,;，]+(?:(?:and|und|y|et|e)\\s+)?(?:${secretNames.source}|pass(?!\\p{L})|密码)${leads}["“„«]?([^\\s"“”„«»,;，。]{4,})(?=["”“»]?(?:$|[\\s]*[,;，。]|\\s+${goesOn}(?!\\p{L})))`,
  'iu',
)

/** "Log in as ann with Winter!2031", "entra con ana / Nube$4412", "login ann:Moss_5519x" */
function whenSigningIn(sentence: string, words: readonly Word[]): string[] {
  if (!signsIn.test(sentence)) return []
  return words.flatMap(({ word }, place) => {
    const before = words[place - 1]?.word ?? ''
    if ((joins.test(before) || mail.test(before)) && isSecret(word)) return trimmed(word)
    const [, pair = ''] = /^[\p{L}\d._@-]+[:/](?!\/)(.+)$/u.exec(word) ?? []
    return isSecret(pair) && !isAddress.test(word) ? trimmed(pair) : []
  })
}

const mail = /^\S+@[\w-]+\.[\w.-]+$/
const signsIn =
  /\S@[^\s@]+ \S+ (?:for|on|at|bei|für|en|sur|su|em) |(?<!\p{L})(?:credentials|user(?:name)?|zugangsdaten|benutzer\p{L}*|credenciales|usuario|identifiants?|utilisateur|credenziali|utente|log(?:ge?|ged)?[\s-]?(?:in|on)|sign(?:ed)?[\s-]?in|as|einloggen|anmelden|melde|logge|als|inicia\p{L}*|entra\p{L}*|accede\p{L}*|con|connecte\p{L}*|connexion|accedi|entra|inloggen|zaloguj)(?!\p{L})/iu
const joins = /^(?:with|and|mit|und|con|y|e|avec|et|met|en|z|i|\/|\||:|-)$|:$/iu
const handedOn =
  /(?<!\p{L})(?:wi-?fi|wlan|network|guest)(?!\p{L})|^\s*(?:please |bitte |por favor |can you )?(?:write|tell|send|text|mail|email|schreib\p{L}*|sag\p{L}*|schick\p{L}*|escrib\p{L}*|envia\p{L}*|ecri\p{L}*|écri\p{L}*|envoie\p{L}*|scrivi|manda)(?!\p{L})/iu

/** With letters, and digits or signs among them: no word, address, date, number of an order, price. */
const isSecret = (word: string) =>
  /^(?=.*\p{L})(?=.*[\d#$%&*+=@^_~!])\S{6,}$/u.test(word.replace(/[.!?]+$/, '')) &&
  !isAddress.test(word) &&
  !isNumbered.test(word)
const isAddress = /^(?:https?:\/\/\S+|(?:[\w-]+\.)+\p{L}{2,}(?:[/:?]\S*)?[.!?]?|\S+@[\w-]+\.[\w.-]+)$/iu
/** "VH-2207", "1Password", "15:30h", "Tarif24", "varchar(255)" */
const isNumbered = /^(?:\p{Lu}{1,5}[-_]?\d+|\d+[-_]?\p{L}+|\d[\d.:/-]*\p{L}{0,3}|\p{L}+\d{1,2}|\p{L}+\(\d+\))[.!?]?$/u

const trimmed = (word: string) => word.replace(/^['(]|[')]$/g, '').replace(/(?<=.{5})[.?]$/, '') || []
