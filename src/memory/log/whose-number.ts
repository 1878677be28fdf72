import { LIFE98_METRICS, metricNamed } from '#rules/records/measures'
import { living } from '#wishes/kin'
import { sayingOf } from '#wishes/patterns'
import { folded, isFiller, says } from '#wishes/said'

/** "Nina slept 5 hours" and "mein Bruder ist 10 km gelaufen" are none of the user's: whoever it was is kept with the number. */

/** Verbs as they are said of somebody else. "Slept 7 hours" has nobody before it, and is the user's own. */
const ofThird =
  `has|is|slept|sleeps|ran|runs|walked|walks|weighed|weighs|swam|swims|cycled|biked|jogged|hiked|spent|spends|saved|earned|earns|
  hat|ist|schlief|schläft|lief|läuft|wog|wiegt|schwamm|ha|durmió|duerme|corrió|corre|pesa|pesó|caminó|nadó|gastó|ganó|ahorró|
  a|est|s'est|dort|pèse|pesait|è|dorme|dormiu|correu|pesou|andou|nadou|gastou|ganhou`.replace(/\s+/g, '')
const subject = new RegExp(
  `^\\s*(?:that |dass |que |che )?(\\p{L}[\\p{L}'-]*(?: \\p{L}[\\p{L}'-]*){0,2}?(?: \\d{1,2})?)\\s(?:${ofThird})(?!\\p{L})`,
  'iu',
)
/** "Dass Nina 5 Stunden geschlafen hat" */
const inGerman = /^\s*dass (\p{L}+(?: \p{L}+)?)(?=\s[\d\p{L}]).*\s(?:hat|ist)\s*[.!]*$/iu
/** "Dad's blood pressure", "Blutdruck von Papa" */
const genitive =
  /^\s*(?:my |our |the )?(?!(?:it|that|what|here|there|let|he|she|today|tonight|yesterday|morning|night|week|month)['’]s)(?:(\p{L}+)['’]s|(papa|mama|oma|opa)s)\s/iu
const behind =
  /^\s*(?:\p{L}+\s){1,3}(?:of|von|de|di|do|da)\s(?:my |mein\p{L}* |mi |mon |ma |mi[ao] |meu |minha )?(\p{Lu}\p{Ll}+)(?=\s)/u
const ofName = '(?:(?:van|von|de[nr]?|te[nr]|la|le|di|del|da|dos?|el|al) ){0,2}'
/** "Frau Petersen", of whoever looks after several people: she is called so wherever her name stands. "130/80 at Dr. Webb" is the user's own. */
const titled = new RegExp(
  `(?<!\\p{L}|(?<!\\p{L})(?:${sayingOf('withSomebody', 'spentAt')})\\s(?:\\p{L}{1,3}\\s)?)((?:(?:${sayingOf('titles')})\\.?\\s)+${ofName}\\p{L}(?:[\\p{L}-]|['’](?=\\p{L}{2}))+?)(?=['’]?s?(?!-?\\p{L}))`,
  'iu',
)
function patientIn(text: string): RegExpExecArray | null {
  const found = titled.exec(text)
  const [, name = ''] = /\s(\S+)$/.exec(found?.[1] ?? '') ?? []
  if (!found || !/^\p{Lu}/u.test(name) || metricNamed(name) !== '') return null
  // "Weight 70, Dr. Miller is pleased"
  const [before, behind] = [text.slice(0, found.index), text.slice(found.index + found[0].length)]
  return /\d.*[,;.!?]\s$/.test(before) && /\p{L}{2}/u.test(behind) && !/\d/.test(behind) ? null : found
}
/** "Peso do bebê", "baby weight". "A walk with the dog" is the user's own. */
const ofBody = sayingOf('ofBody')
const ofFamily = new RegExp(
  `(?<=(?:${ofBody})\\s(?:of|von|vom|van|der|del?|di|do|da|du|della|dello)\\s(?:(?:the|my|our|la|mein\\p{L}*|unser\\p{L}*|mi|mon|ma|mi[ao]|meu|minha)\\s)?)(${living})(?!\\p{L})|^\\s*(?:(?:the|my|our)\\s)?(${living})(?=\\s(?:${ofBody})(?!\\p{L}))`,
  'iu',
)
/**
 * "Weight Tibbles 5.1 kg", as models write it. "Pulse Resting 58" is the user's own, and so is "Morning weight 71": only of what weighs less than any
 * grown-up the name may stand first, as in "Lou gewicht 4,6 kg".
 */
function weighedIn(text: string): RegExpExecArray | null {
  const found = /(?<=^\s*\p{L}+\s)(?!Loss\s)(\p{Lu}[\p{L}-]+)(?=\s\d)/u.exec(text)
  if (found && metricNamed(text.slice(0, found.index).trim()) === 'weight') return found
  const first = /^\s*(\p{L}[\p{L}-]+)(?=\s(\p{L}+):? (\d+(?:[.,]\d+)?)(?:\s?kg)?(?!\d))/u.exec(text)
  const isLight = first !== null && Number(first[3]!.replace(',', '.')) < LIFE98_METRICS.get('weight')!.least
  return isLight && metricNamed(first[2]!) === 'weight' && metricNamed(first[1]!) === '' ? first : null
}
const myself =
  /^(?:i|i'm|i've|we|ich|wir|yo|nosotr[oa]s|je|j'ai|on|nous|io|noi|eu|it|es|this|that|das|ça|ca|me|mich|mir|who|wer|quien|qui|chi|quem)$/i
/** "My brother", and "the first night" */
const leads =
  /^(?:my|our|the|a|an|mein\p{L}*|unser\p{L}*|der|die|das|mi|mis|el|la|los|las|nuestr[ao]|mon|ma|mes|le|les|notre|nos|il|lo|mi[ao]|gli|meu|minha|o|os|as)$/iu
/** "Finally slept 7 hours", "barely ran 2 km" */
const how =
  /(?:ly|mente|ment)$|^(?:almost|again|today|still|also|even|then|maybe|never|ever|endlich|kaum|fast|wieder|leider|immerhin|apenas|casi|solo|sólo|por|fin|enfin|presque|peine|quasi|solo|appena|ancora|quase|só|finally|night|day|morning|nacht|tag|noche|nuit|notte|noite)$/iu

/**
 * The one who did what a text counts, by the name that it gives them, and the text without that. Null where it is the user. "Dad's lunch" was
 * paid by the user, and "Dad's pulse" is his.
 */
export function someoneIn(text: string, isMoney: boolean): { who: string; rest: string } | null {
  const owner = isMoney ? null : (genitive.exec(text) ?? behind.exec(text) ?? ofFamily.exec(text) ?? weighedIn(text))
  const patient = isMoney ? null : patientIn(text)
  const found = patient ?? inGerman.exec(text) ?? subject.exec(text) ?? owner
  if (!found) return null
  const name = (found[1] ?? found[2])!
  const words = name.split(' ')
  // Mia is somebody, and "mia" only leads to her.
  const isLead = (word: string) => leads.test(word) && words.length > 1
  const telling = words.filter((word) => !isLead(word))
  // "My son" is one, though "son" is a little word in Spanish.
  const isLed = telling.length < words.length
  // "Herr von Eicken" is somebody, whatever "von" is.
  const isNobody = (word: string) =>
    patient === null && (how.test(word) || (!isLed && isFiller(folded(word)) && !/^\p{Lu}\p{Ll}/u.test(word)))
  // "My pulse is 62"
  const isMeasure = metricNamed(name) !== '' || says(name, 'when', 'time')
  if (telling.length === 0 || words.some((word) => myself.test(word)) || telling.some(isNobody) || isMeasure)
    return null
  const at = text.indexOf(name, found.index)
  const genitiveEnd = /^['’]?s(?!\p{L})/u.exec(text.slice(at + name.length))?.[0] ?? ''
  const end = at + name.length + genitiveEnd.length
  return { who: telling.join(' '), rest: `${text.slice(0, at)}${' '.repeat(end - at)}${text.slice(end)}` }
}
