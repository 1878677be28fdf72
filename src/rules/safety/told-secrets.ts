import { respeller } from '#rules/language/spelling'
import { addressIn } from '#rules/pages/address-in-text'
import { userBeside } from '#rules/pages/said-login'
import { listed } from '#rules/phrases'
import {
  bank,
  codes,
  keys,
  namedCode,
  network,
  oneTimeCode,
  passwords,
  phrases,
  pins,
  signsIn,
  tells,
  users,
  usesForFile,
  usesThem,
  words,
} from '#rules/safety/secret-names'
import { has, isPlain, isStrong, namesSite, wordsIn } from '#rules/safety/secret-shapes'
import { struck } from '#rules/safety/struck'
import { inWords, numbersIn, opensThing } from '#rules/safety/told-numbers'
import { behindUser, besideNames, ofNetwork } from '#rules/safety/told-passwords'

/**
 * Which words of a text are a password, or a code that opens something. People call it anything or nothing, write it
 * behind its name or before it, and in several lines: it is told by what stands beside it and by its looks.
 *
 * `told-secrets.txt` has ways of telling one, `no-secrets.txt` what looks alike. Add the sentence that went wrong there
 * first: what is struck out by mistake is lost to whoever should answer.
 */
export function secretsIn(text: string): string[] {
  const told = text
    .replace(/```[\s\S]*?(?:```|$)/g, '\n')
    .replaceAll('`', '"')
    // The end of an address: "?user=55&since=1766682"
    .replace(/(?<!\S)\S*[?&]\w+=\S*/g, ' ')
    .split(/(\n\s*\n)/)
    .map(withoutProgram)
    .join('')
    .trim()
  const found = passagesIn(told).flatMap(inPassage)
  return [...new Set(found)].filter((secret) => secret.length >= 3 && !secret.includes('••'))
}

/** What a short message is about holds for all of it: "New padlock on the bike. 6-0-2-8" */
function inPassage(written: string): string[] {
  // In Chinese no blank follows a comma.
  const passage = named(
    /\p{Script=Han}/u.test(written) ? written.replaceAll(',', '，').replace(numberInJapanese, ' $& ') : written,
  )
  const words = wordsIn(passage)
  const isLogin = namesSite(passage) && userBeside(passage) !== ''
  const ofSentences = passage.split(sentenceEnd).flatMap((sentence) => besideNames(sentence, isLogin))
  return [...ofSentences, ...behindUser(passage, words), ...ofNetwork(passage, words), ...numbersIn(passage)]
}

/** "暗証番号は4711です": the letters that touch it belong to the sentence. */
const numberInJapanese = /(?<=番号は)\d+(?=です|だ|$)/gmu

/**
 * In a long text each paragraph or sentence is for itself. Most of what people write speaks of nothing like it, and a closer
 * look takes a hundred times as long.
 */
function passagesIn(text: string): string[] {
  const parts = text.length <= longest ? [text] : text.split(/\n\s*\n/)
  return parts
    .flatMap((part) => (part.length <= longest ? part : part.split(sentenceEnd)))
    .flatMap((part) => (part.length <= longest ? part : (part.match(pieces) ?? [])))
    .filter((part) => part.length <= longest && (mayTell.test(part) || inWords.test(part) || named(part) !== part))
}
const longest = 400
/** "Alarm code:" belongs to what stands below. */
const sentenceEnd = /\n(?<![:：]\s*\n)|(?<=[.!?])\s+(?=\p{Lu})|(?<=[。！？])/u
const pieces = new RegExp(`\\S{${longest},}|[^]{1,${longest}}(?=\\s|$)`, 'g')
const mayTell =
  /\d\D?\d\D?\d|[^\s\d]\d|[\p{L}\d][#$%&*+=@^_~!?]\p{L}|pas|pw|ww|mdp|wort|kenn|contr|clave|s\p{L}?[en]\p{L}?ha|wach|has[lł]o|пароль|key|schl|cl[ée]|chia|chave|phrase|frase|user|usu|utente|benutz|log|ident|cred|zugang|al+arm|wi-?fi|w-?lan|\S[@.]\p{L}|lock|safe|tresor|cof|cad|caja|cassa|lucch|gara|port|parola|minha sena|token|[密口暗锁鎖码碼パ비]/iu

/**
 * Those that nobody who works on a message needs: one that is to lock a file, or to be told to guests, is part of the work.
 * `known` are words of it that are secrets by what was said before.
 */
export function confidedIn(text: string, known: readonly string[] = []): string[] {
  const secrets = [...secretsIn(text), ...known]
  if (secrets.length === 0) return secrets
  // "Create a reservation at club.example, user ann, pw …" is done there, and not with the password.
  const isSignIn = has(signsIn, text) && namesSite(text)
  if (isSignIn) return secrets
  const [first = '', ...others] = text.split(/(?<=[.!?。！？])\s+|\n/)
  if (usesForFile.test(text) || usesThem.test(first)) return []
  return secrets.filter((secret) => !others.some((part) => part.includes(secret) && usesThem.test(part)))
}

/** "ann / sunflower", "Brook#519" and "Sorry, it's Brook#519", as an answer to a page that asks who comes */
export function loginAlone(text: string): string[] {
  const [, user, secret = ''] = /^\s*(?:([^\s/|:,]+)\s*(?:[/|:,]|\n)\s*)?(\S{4,})\s*$/u.exec(text) ?? []
  if (isStrong(secret) || (user && isPlain(secret))) return [secret]
  const isOdd = (word: string) => isStrong(word) && /\d/.test(word) && /[!#$%&*+?^~]/.test(word)
  return wordsIn(text).flatMap(({ word }) => (isOdd(word) ? word : []))
}

/**
 * Whether what was struck out may be for a page that waits for a sign-in: the code of a locker is none of its business. A word opens
 * no locker.
 */
export function mayBeLogin(text: string, secret = '4471'): boolean {
  if (!text.includes(struck) || has(network, text)) return false
  const isSignIn = namesSite(text) || has(users, text)
  return !passagesIn(text.replaceAll(struck, secret)).some((passage) => opensThing(passage, isSignIn))
}

/** "My locker code is ••••••", and nothing else: whoever only tells it wants it kept. */
export function onlyTells(text: string): boolean {
  const isTold = new RegExp(
    `^[^?？\\n]{3,120}(?:[:：=是]|(?:${tells.source}))\\s*["“„«]?${struck}["”“»]?[.!。！\\s]*$`,
    'iu',
  )
  const sentences = text.trim().split(/(?<=[.!。！])\s+/)
  return sentences.every((one) => isTold.test(one)) && !has(signsIn, text) && !text.split(/\s+/).some(addressIn)
}

/** "My pasword" is one as well. */
const named = respeller(
  listed(
    'password, passcode, passwort, kennwort, contraseña, senha, wachtwoord, padlock, candado, cadenas, lucchetto, cassaforte, cadeado, alarmanlage, fahrradschloss, zahlenschloss',
  ),
  new Set(
    listed(
      'passwords, senhas, passport, passports, kennwert, kennworte, passworte, paddock, cansado, cantado, cadena, sena',
    ),
  ),
  { seha: 'senha', sehna: 'senha', senah: 'senha', snha: 'senha', passse: 'passe', pase: 'passe' },
)

/**
 * What a search is told of "Got a text from the bank with 771402, real or scam?": whoever answers needs the number in the chat, and no search
 * service does. "Error 804417" and "sort code 201596" are looked up by it.
 */
export function withoutOneTimeCodes(query: string): string {
  const isOfCode = has(oneTimeCode, query) || (has(bank, query) && (has(codes, query) || has(messages, query)))
  if (!isOfCode || has(namedCode, query) || has(ofBanks, query)) return query
  return query
    .replace(oneTime, '')
    .replace(/\s+(?=[\s,.!?])/g, '')
    .trim()
}
const oneTime = /(?<![\p{L}\d.,:/+-])\d{3,4}[ -]?\d{3,4}(?![\p{L}\d]|[.,:/-]\d)/gu
const messages = words('text, message, nachricht, mensaje, message, messaggio, mensagem, 信息')
const ofBanks = words('sort code, routing number, blz, bankleitzahl, swift, bic, phone, number, nummer, telefon')

/** It speaks of something that people keep secret. */
export const namesSecret = (text: string): boolean =>
  [passwords, phrases, pins, codes, keys].some((names) => has(names, text)) || /[密口暗]|[门門解锁鎖][码碼]/.test(text)

/** No note is a place for them. */
export const isOfBank = (text: string): boolean => has(bank, text)

/**
 * What stands between two lines of a program belongs to it, too: "if (!user.password) return", comments, fields. But in a list
 * whose lines end with ";" each is for itself, and one may tell a password.
 */
function withoutProgram(paragraph: string): string {
  const lines = paragraph.split('\n')
  const first = lines.findIndex((line) => isProgram.test(line))
  if (first < 0) return paragraph
  const last = lines.findLastIndex((line) => isProgram.test(line))
  const inside = paragraph.includes('{') ? /^/ : /^(?:\s|\/\/|#|--)/
  return lines
    .filter((line, place) => !isProgram.test(line) && !(place > first && place < last && inside.test(line)))
    .join('\n')
}
/** "const password = req.body.password;", "{ "password": "test" }", "UPDATE users SET password = 'x' WHERE id = 3" */
const isProgram =
  /[{};]\s*$|[=!]=|\$\w+\s=\s|\(\?[=!:<]|^\s*[{<]|\w\([^)]{0,300}\)(?!:\s*\S|\s+\p{L}{2})|=>|(?<!\w)(?:SELECT|UPDATE|INSERT|CREATE|WHERE|const|let|var|import|export)\s[^=(]{0,300}[=(]|=\s*\w+\.\w+\.|^\s*(?:try|else|elif\s.+|except\s.+):\s*$|(?<!\w)self\.\w|^\s*self,/u
