import { addressIn } from '#rules/pages/address-in-text'
import { goesOn, keys, onlyNamed, passwords, signsIn, states, users } from '#rules/safety/secret-names'
import { has, is, isAddress, isName, isPlain, isStrong, type Word } from '#rules/safety/secret-shapes'

/** A password that stands beside its user and has no name of its own. */

/** The site, the name and the password, one below the other, with or without a word. */
export function inLines(lines: readonly string[]): string[] {
  const said = lines.map((line) => line.trim())
  return said.flatMap((line, place) => {
    const [site = '', user = ''] = [said[place - 2], said[place - 1]]
    const together = said.slice(place, place + 3).join(', ')
    const isBelow = isMail.test(user) || site.split(/\s+/).some((word) => isAddress.test(word))
    const isAlone = isBelow && /^\S+$/.test(user) && isStrong(line)
    return [...(isAlone ? [line] : []), ...(together.length <= longestTogether ? behindUser(together) : [])]
  })
}

const longestTogether = 400

/** "User ann pass sunflower", "Benutzername: anna, Passwort: sonne": behind a name, any word is one that ends there. */
function behindUser(text: string): string[] {
  const [, name = '', secret = ''] = pair.exec(text) ?? []
  // "Username text, password text" tells what a form has.
  const isSame = lettersOf(name) === lettersOf(secret)
  return secret && !isSame && !onlyNamed.test(secret) && !is(states, secret) ? [secret] : []
}
const lettersOf = (word: string) => word.toLowerCase().replace(/\P{L}/gu, '') || word

/** "As ann with Winter!2031", "ann / Brook#519 for club.example", "ann:Summer_rain", "open club.example with ann and sunflower" */
export function signingIn(sentence: string, words: readonly Word[]): string[] {
  const isForSite = words.some(({ word }) => /@[\w-]+\./.test(word) || addressIn(word))
  const isSignIn = has(signsIn, sentence)
  if (!isForSite && !isSignIn) return []
  return words.flatMap(({ word, start, isLast }) => {
    const before = sentence.slice(0, start)
    const near = before.slice(-100)
    // "A lamp with dimmer and E27-LED30x" is none.
    const isSecond =
      isSignIn || /[!#$%&*+?^~]/.test(word) ? behindUsers.some((form) => form.test(near)) : behindMail.test(near)
    if (isSecond && isStrong(word) && !isName.test(word)) return word
    if (isForSite && isSignIn && isMadeUp.test(word) && isStrong(word)) return word
    const [, second = ''] = /^[\p{L}\d._@-]+[:/]([\p{L}\d][!-.0-9;-~]+)$/u.exec(word) ?? []
    if (isStrong(second) && !isName.test(second) && !addressIn(word)) return second
    return isLast && isPlain(word) && opensAs.some((form) => form.test(before)) ? word : []
  })
}

/** "Sail!2026": nothing else has letters, digits and such a sign in one. */
const isMadeUp = /^(?=.*\p{L})(?=.*\d)\p{L}[^\s()[\]<>{}]*[!$%][^\s()[\]<>{}]*$/u
const isMail = /^\S+@[\w-]+\.[\w.-]+$/
const joined =
  '(?:\\s*[/|,+-]\\s*|(?:\\s+(?:with|and|mit|und|con|y|e|avec|et|com|met|en|z|i|then|dann|luego|después|puis|poi|depois|dan)){1,2}\\s+)["“„«]?$'
/** "ann@lee.example and then …" */
const behindMail = new RegExp(`\\S@[\\w-]+\\.[\\w.-]+(?:\\s+["“„«]?$|${joined})`, 'iu')
const behindUsers = [
  behindMail,
  // "As ann with …", "con ana / …"
  new RegExp(
    `(?::|${signsIn.source}|(?<!\\p{L})(?:with|mit|con|avec|com|met|como|comme|come|c['’]est|it['’]s|compte|account|konto|cuenta))\\s+[\\w.]+${joined}`,
    'iu',
  ),
  // "Ann / …", "teacher: ann.k, …"
  /(?:^|[:(,]\s*|\.\p{L}{2,}\s+)[\w.-]+\s*[/|]\s*$|(?<!\S)[a-z\d]+[._][a-z\d]+\s*[/|,]\s*$/u,
]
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
  /(?:log-?in|credentials|zugang|zugangsdaten|acceso|identifiants|credenziali|accesso)(?:\s+\S+){0,4}?\s*:\s*[\w.@-]+\s*\/\s*$/iu,
]
const leads = '(?:\\s*[:=：]\\s*|\\s+(?:is |ist |es |est |è |é )?|(?=\\w))'
const noName = '(?:and|or|with|und|oder|mit|y|o|con|et|ou|avec|e|com|can|may|must|should|will|has|to)'
const pair = new RegExp(
  `${users.source}(?:\\s+(?:for|at|für|bei|en|de|para|pour|per|no|na)\\s+\\S+)?${leads}(?!${noName}\\s)([^\\s,;，]+)[\\s,;，]+(?:(?:and|und|y|et|e)\\s+)?(?:(?:the|my|das|mein|la|mi|le|mon|il|la mia|a|minha)\\s+)?(?:${passwords.source}|${keys.source}|pass(?!\\p{L})|密码)${leads}["“„«]?([^\\s"“”„«»,;，。]{4,})(?=["”“»]?(?:$|\\s*[,;:，。.!?]|\\s+${goesOn.source}))`,
  'iu',
)
