const yes = /^\P{L}*(?:(?:yes|yep|ja|sí|si|oui|sim)(?!\p{L})|是|好|要|对)/iu
const no = /^\P{L}*(?:no|nope|not|nein|non|não|否|不)/iu

/** What a model has answered to a question for one word. Null for anything else. */
export function yesOrNo(reply: string): boolean | null {
  return yes.test(reply) ? true : no.test(reply) ? false : null
}
