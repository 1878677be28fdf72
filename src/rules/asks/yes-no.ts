/** A message that is nothing but a yes or a no, in the languages that most users write. */

const yesWords =
  "yes|yep|yeah|yup|sure|ok|okay|do it|go ahead|ja|jawohl|klar|gerne?|mach(?: es| das)?|sí|si|claro|vale|dale|hazlo|oui|d'accord|vas-y|sì|certo|sim|tak|evet|да|давай|так|是|是的|好|好的|可以|はい|네|예|نعم|हाँ"
const yes = wholly(yesWords)
const sends = wholly(
  `${yesWords}|(?:send|mail)(?: (?:it|this|that|the (?:e-?)?mail))?(?: now| off)?|schicke?(?: (?:sie|es|das|die mail))?(?: jetzt)?(?: ab| los| raus)?|(?:sende?|abschicken|senden|verschicken)(?: (?:sie|es|die mail))?(?: ab)?|(?:envía|manda|envia)(?:lo|la)?|envíalo|envíala|mándalo|mándala|envoie(?:-le|-la)?|发送?|发吧|寄出`,
)
const no = wholly(
  "no|nope|(?:better|rather) not|don't(?: (?:do|buy|order|pay|send|delete|press))?(?: (?:it|that|this|them))?|cancel|nein|(?:lieber|besser|doch|bitte) nicht|nicht (?:kaufen|bestellen|bezahlen|senden|abschicken|löschen|drücken)|lass (?:es|das)|mach (?:es|das) nicht|non|não|mejor no|nie|нет|ні|不|不要|不用|いいえ|아니요|لا|नहीं",
)

/** People say it twice: "Nein, lieber nicht". Whatever else stands there makes it more than an answer. */
function wholly(words: string): RegExp {
  return new RegExp(`^(?:${words})(?: (?:${words}))*$`, 'i')
}

const polite = /,?\s*(?:please|thanks|thank you|bitte|danke|por favor|gracias|s'il te plaît|merci|per favore|grazie)$/i

function plain(text: string): string {
  return text
    .trim()
    .replace(/[.!。！]+$/, '')
    .replaceAll('’', "'")
    .replace(polite, '')
    .replace(/,\s*/g, ' ')
}

export const saysYes = (text: string): boolean => yes.test(plain(text))
/** Also "Ja, schick sie ab", where something is ready to be sent. */
export const saysSend = (text: string): boolean => sends.test(plain(text))
export const saysNo = (text: string): boolean => no.test(plain(text))
