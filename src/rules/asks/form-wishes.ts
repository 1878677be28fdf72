/**
 * Cuts a closing wish about the form of the answer off a message, so that "Who won? Just the
 * score" leaves "Who won?".
 */
const words = [
  'answer|reply|respond|keep it|be brief|briefly|short answer|(?:just|only) (?:the|an?|one|yes|say|tell)',
  'in (?:exactly |just |at most )?(?:one|two|three|a few|a single|\\d+) (?:words?|sentences?|lines?)|thanks?|thank you',
  'antworte|antwort|kurz|nur (?:der|die|das|den|eine?n?)|in (?:einem|zwei|drei) (?:satz|sätzen|worten?)|danke',
  'responde|contesta|solo|sólo|en una (?:frase|palabra)|gracias|réponds|en une phrase|merci',
]
/**
 * The wish has to follow a closing mark, which $1 puts back, and no question mark may come behind
 * it, or a further question would be lost.
 */
const wish = new RegExp(
  `([?？.!。])\\s*(?:(?:please|bitte|por favor|请|請)[\\s,，]*)?(?:(?:${words.join('|')})(?!\\p{L})|简短|簡短|用?一句话|用?一句話|只|谢谢|謝謝)[^?？]*$`,
  'iu',
)
const longest = 400

/** "Answer in one sentence" says how to answer, so no service is asked about it. */
export function withoutFormWish(message: string): string {
  return message.length > longest ? message : message.replace(wish, '$1')
}
