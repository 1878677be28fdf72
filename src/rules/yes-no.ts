/** A message that is nothing but a yes or a no, in the languages that most users write. */

const yes =
  /^(?:yes|yep|yeah|yup|sure|ok|okay|do it|go ahead|ja|jawohl|klar|mach(?: es)?|sí|si|claro|vale|dale|hazlo|oui|d'accord|vas-y|sì|certo|sim|tak|evet|да|давай|так|是|是的|好|好的|可以|はい|네|예|نعم|हाँ)$/i
const no = /^(?:no|nope|don't|cancel|nein|lieber nicht|non|não|nie|нет|ні|不|不要|不用|いいえ|아니요|لا|नहीं)$/i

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
export const saysNo = (text: string): boolean => no.test(plain(text))
