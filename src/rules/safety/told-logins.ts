import { addressIn } from '#rules/pages/address-in-text'
import { goesOn, keys, onlyNamed, passwords, signsIn, states, users } from '#rules/safety/secret-names'
import { has, is, isAddress, isPlain, isStrong, type Word } from '#rules/safety/secret-shapes'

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
  if (!isForSite && !has(signsIn, sentence)) return []
  return words.flatMap(({ word, start, isLast }, place) => {
    const before = words[place - 1]?.word ?? ''
    if ((joining.test(before) || isMail.test(before)) && isStrong(word) && !isName.test(word)) return word
    if (isForSite && has(signsIn, sentence) && isMadeUp.test(word) && isStrong(word)) return word
    const [, second = ''] = /^[\p{L}\d._@-]+[:/]([!-.0-9;-~]+)$/u.exec(word) ?? []
    if (isStrong(second) && !addressIn(word)) return second
    return isLast && isPlain(word) && opensAs.some((form) => form.test(sentence.slice(0, start))) ? word : []
  })
}

/** "#ffee00", "#Sommer2031", "user_id2", "node@20", "C++17" */
const isName = /^#[\p{L}\d_]+$|^[a-z\d]+(?:_[a-z]*\d*)+$|^[\w/-]+@[\d.^~]+$|^[A-Z]{1,5}(?:\+\+|_)\d+$/u
/** "Sail!2026": nothing else has letters, digits and such a sign in one. */
const isMadeUp = /^(?=.*\p{L})(?=.*\d)\p{L}[^\s()[\]<>{}]*[!$%][^\s()[\]<>{}]*$/u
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
  /(?:log-?in|credentials|zugang|zugangsdaten|acceso|identifiants|credenziali|accesso)(?:\s+\S+){0,4}?\s*:\s*[\w.@-]+\s*\/\s*$/iu,
]
const leads = '(?:\\s*[:=：]\\s*|\\s+(?:is |ist |es |est |è |é )?|(?=\\w))'
const noName = '(?:and|or|with|und|oder|mit|y|o|con|et|ou|avec|e|com|can|may|must|should|will|has|to)'
const pair = new RegExp(
  `${users.source}(?:\\s+(?:for|at|für|bei|en|de|para|pour|per|no|na)\\s+\\S+)?${leads}(?!${noName}\\s)([^\\s,;，]+)[\\s,;，]+(?:(?:and|und|y|et|e)\\s+)?(?:(?:the|my|das|mein|la|mi|le|mon|il|la mia|a|minha)\\s+)?(?:${passwords.source}|${keys.source}|pass(?!\\p{L})|密码)${leads}["“„«]?([^\\s"“”„«»,;，。]{4,})(?=["”“»]?(?:$|\\s*[,;:，。.!?]|\\s+${goesOn.source}))`,
  'iu',
)
