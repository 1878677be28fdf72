/** What a new password is to be like: "3 passwords with 16 characters each", "a 6-digit PIN", "only lowercase letters". */

import { numberWords } from '#rules/records/amounts'

interface PasswordAsked {
  length: number
  count: number
  lowercase: boolean
  uppercase: boolean
  numbers: boolean
  symbols: boolean
}

const usualLength = 16
const usualPin = 4
const shortest = 4
const longest = 4096
const mostAtOnce = 10

const digits =
  'digits?|numbers?|stellen|stellige[nrs]?|stellig|ziffern?|zahlen|dígitos?|números?|cifras?|chiffres?|cifre|numeri'
const signs =
  'characters?|chars?|signs?|zeichen|caracteres|caractères|caratteri|letters?|buchstaben|letras|lettres|lettere'
const names = 'passwords|passphrases|pins|passwörter|kennwörter|contraseñas|mots de passe|senhas|codes'
const between = '[\\s-]*(?:random |zufällige[nrs]? )?'

const pattern = (source: string) => new RegExp(`(?<![\\p{L}\\d])(?:${source})(?![\\p{L}\\d])`, 'iu')
/** Any other number is that of a room or a year. */
const lengths = [
  pattern(`(\\d{1,4})${between}(?:${signs})`),
  pattern(`(\\d{1,4})${between}(?:${digits})`),
  pattern('(\\d{1,4})(?: characters?| zeichen)? (?:long|lang|largo|de long|de largo)'),
  pattern('(?:length|länge|longitud|longueur|lunghezza)(?: of| von| de| di|:)? (\\d{1,4})'),
  /(\d{1,4})\s?(?:位|个字符|字符)/u,
]
/** "A 20 character password" is one. */
const several = pattern(`(\\d{1,2}) (?!${signs}|${digits})(?:\\p{L}+ ){0,3}(?:${names})`)
/** "Some passwords", "passwords for me and Ann": one would be too few. */
const some = 3
const severalNamed = pattern(names)
const oneNamed = pattern('password|passphrase|pin|passwort|kennwort|contraseña|mot de passe|senha|code')
const couple = pattern('(?:a )?couple of|a pair of|un par de|un paio di|um par de')
/** "Two passwords", "zwölf Zeichen" */
const spelt = pattern([...numberWords].flatMap(([word, value]) => (value >= 2 ? word : [])).join('|'))
const isPin = pattern('pins?|pin-?codes?')
/** "A 6-digit code" */
const shortCode = pattern('\\d{1,2}[\\s-]*(?:digit|stellige[nrs]?)')

const without = (kind: string) => pattern(`(?:without|no|ohne|keine?|sin|sans|senza|sem)(?: \\p{L}+){0,3} (?:${kind})`)
const only = (kind: string) =>
  pattern(
    `(?:only|just|nur|aus|solo|sólo|seulement|só)(?: \\p{L}+){0,2} (?:${kind})|(?:${kind})(?: letters| buchstaben)? only`,
  )
const kinds = {
  numbers: 'numbers?|digits?|zahlen|ziffern?|números?|dígitos?|chiffres?|numeri|cifre',
  symbols: 's[yí]mbols?|símbolos?|special characters?|special|sonderzeichen|symboles?|simboli',
  uppercase: 'capitals?|capital letters?|upper-?case|großbuchstaben|mayúsculas|majuscules|maiuscole|maiúsculas',
  lowercase: 'lower-?case|small letters?|kleinbuchstaben|minúsculas|minuscules|minuscole',
  letters: 'letters?|buchstaben|letras|lettres|lettere',
} as const

export function passwordAsked(said: string): PasswordAsked {
  const text = said
    .replace(couple, '2')
    .replace(new RegExp(spelt, 'giu'), (word) => String(numberWords.get(word.toLowerCase())))
  const unsaid = severalNamed.test(text) && !oneNamed.test(text) ? some : 1
  const isOnly = (kind: keyof typeof kinds) => only(kinds[kind]).test(text)
  const ofDigits = isPin.test(text) || isOnly('numbers') || shortCode.test(text)
  const isLower = isOnly('lowercase')
  const isUpper = isOnly('uppercase')
  const ofLetters = isLower || isUpper || isOnly('letters')
  const has = (kind: 'numbers' | 'symbols' | 'uppercase' | 'lowercase') => !without(kinds[kind]).test(text)
  const given = lengths.flatMap((length) => Number(length.exec(text)?.[1]) || [])[0]
  const length = Math.min(longest, Math.max(shortest, given ?? (isPin.test(text) ? usualPin : usualLength)))
  return {
    length,
    count: Math.min(mostAtOnce, Math.max(1, Number(several.exec(text)?.[1]) || unsaid)),
    lowercase: !ofDigits && !isUpper && has('lowercase'),
    uppercase: !ofDigits && !isLower && has('uppercase'),
    numbers: ofDigits || (!ofLetters && has('numbers')),
    symbols: !ofDigits && !ofLetters && has('symbols'),
  }
}
