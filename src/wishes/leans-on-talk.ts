import { ordinalIn } from '#rules/asks/follow-ups'
import { timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { isWordOf, says } from '#wishes/said'
import { verbs } from '#wishes/told'

/**
 * Whether a reminder makes sense only beside what was said before: "post it", "at least start", "prenotarlo". When it comes, nobody
 * remembers what that was, and a model that has read the talk can say it. Where it is in doubt, the answer is yes: that costs a
 * moment, and no meaning.
 */
export function leansOnTalk(text: string, order: string): boolean {
  const telling = (text.match(/[\p{L}\p{N}][\p{L}\p{N}'’-]*/gu) ?? []).filter(
    (word) => !isWordOf(word, 'little', 'article', 'own', 'too', 'again', 'urges', 'backward') && !idle.test(word),
  )
  const [only = '', ...others] = telling
  if (pointing.test(text) || withPronoun.test(text) || beforeVerb.test(order)) return true
  // "Le deuxième", "number 2": one of those that were told.
  if ((others.length === 0 && ordinalIn(only) !== null) || numbered.test(text)) return true
  return (
    !/\p{Script=Han}/u.test(text) &&
    others.length === 0 &&
    (!only || neverAlone.test(only) || (wantsThing(only) && !says(order, 'every')))
  )
}

/** What is measured, fed or called each evening was named before. */
const neverAlone =
  /^(?:measure|feed|take|give|call|pay|check|messen|füttern|nehmen|geben|anrufen|bezahlen|prüfen|medir|tomar|dar|llamar|pagar|mesurer|nourrir|prendre|donner|appeler|payer|misurare|prendere|dare|chiamare|pagare|ligar)$/iu

const numbered = /^(?:\p{L}{1,4} )?(?:number|nummer|num[ée]ro|número|point|punkt|punto|ponto) \d{1,2}\W*$/iu

/** "To call" and "to reply" leave open whom, and "my bit" what was agreed, where "to stretch", "the tea" and "to write every day" say all. */
const wantsThing = (word: string): boolean =>
  isWordOf(word, ...verbs, 'chore', 'reply', 'check', 'find', 'done', 'start', 'finish') || withoutThing.test(word)
const withoutThing =
  /^(?:bit|part|share|half|teil|anteil|hälfte|parte|partie|moitié|metà|mitad|metade|deel|finish|ask|go|do|order|book|flip|stir|continue|try|begin|weitermachen|anfangen|bestellen|fragen|prenotare|reservar|\p{L}*zu(?!m)\p{L}{2,}en|réserver|finir|acabar|terminar)$/iu

/** In each language: what stands for a thing, a person or a place that was named. */
const pointing = new RegExp(
  `(?<![\\p{L}'’])(?:${[
    "it|its|it['’]s|th(?:at|is|ese|ose|em|ey|eirs?|ere)|him|he|hers?|his|she|both|the (?:rest|same|others?)|(?:other|second|last|first|next) one|ones",
    'es|sie|ihn|ih[mr]|ihre[mnrs]?|ihnen|er|diese?[mnrs]?|beide[ns]?|da(?:mit|von|für|zu|r?über|r?auf|r?an|nach|hin|bei|raus)|dort(?:hin)?|den rest',
    'es[oae]s?|esto|aquello|ell[oa]s?|él|all[íá]|ahí|el resto',
    'ça|cel(?:a|ui|les?)|ceux|lui|eux|elles?|là(?:-bas)?|cet(?:te)?|ces|le reste',
    'ciò|quest[oaie]|quell[oaie]|quel|lui|lei|loro|lì|il resto',
    'iss?to|isso|aquilo|n?d?el[ea]s?|lá|ali|aí|ess[ea]s?|o resto',
  ].join(
    '|',
  )})(?![\\p{L}])|(?<!\\p{L})(?:one|two|three|zwei|drei|dos|tres|deux|trois|due|tre|dois|três)\\W*$|^(?:das|die|den|dem) \\p{L}+en$|[它他她这那]`,
  'iu',
)

/** "Comprarlo", "chiamarla", "comprá-lo" */
const withPronoun =
  /(?<!\p{L})(?!ch?arla|perla|burla)\p{L}+[aei]r(?:[mts]e)?(?:l[aeio]s?|gli\p{L}*|ci)(?!\p{L})|(?<!\p{L})\p{L}+[aei]rne(?<!carne)(?!\p{L})|[áêí]-l[ao]s?(?!\p{L})|-lhes?(?!\p{L})/iu

/** "De l'ouvrir", "d'y aller", "que lo compre" */
const beforeVerb =
  /(?<!\p{L})(?:de |d['’])(?:l['’]|les? |la |lui |leur |en |y |m['’]en |m['’]y )(?=faire|\p{L}*(?:[^i]er|ir|ndre|ettre|oire?)(?!\p{L}))|(?<!\p{L})que (?:l[oe]s?|la) \p{L}+\W*$|(?<!\p{L})che l[oa] (?:dev|compr|chiam)/iu

const idle =
  /^(?:moins|enfin|endlich|wenigstens|unbedingt|almeno|menos|fin|back|more|some|\p{L}+(?:al|ck|er|te|ful)ly|\p{L}+mente)$/iu

/**
 * "Gotta call the bank, i always forget", "faut que j'appelle", "the parcel, he comes between 12 and 2": somebody still speaks there.
 * "Tell Lea by Thursday" and "pagar a luz sexta" have a time in them that is no part of the thing.
 */
export function isStillTalk(text: string): boolean {
  const [, ...asides] = text.split(/[,;]\s+|\s(?:and|und|y|et|e)\s/iu)
  const isAside = (part: string) => part.split(/\s+/).length > 3
  const deadlines = text.split(/(?<!\p{L})(?:by|before) /iu).slice(1)
  const last = /\p{L}{4,}$/u.exec(text)?.[0] ?? ''
  return (
    speaking.test(text) ||
    (/[,;]/.test(text) && asides.some(isAside)) ||
    deadlines.some((rest) => timesIn(rest)[0]?.start === 0) ||
    (timesIn(last).length === 0 && wholeTime(`${last} 9:00`)?.said.weekdays !== undefined)
  )
}
const speaking =
  /(?<![\p{L}'’])(?:i(?= (?!\p{L}+i(?!\p{L})))|i['’]\p{L}+|im|ill|ive|ich|je|j['’]\p{L}+|faut|(?:it|that)['’]?s|maybe|or something|or whatever|oder so)(?!\p{L})|(?<!\p{L})(?:d['’]ici|entro)\W*$/iu
