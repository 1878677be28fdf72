import { lvNormUrl102 } from '#rules/pages/browser-address'

/** Files and names of programs look like addresses, and are none. */
const isFile =
  /^[^/]+\.(?:js|mjs|ts|jsx|tsx|css|html?|json|md|txt|pdf|docx?|xlsx?|pptx?|odt|csv|xml|ya?ml|py|rb|java|c|h|cpp|cs|php|sql|zip|tar|gz|png|jpe?g|gif|svg|webp|mp3|mp4|mov|exe|dll|log|ini|toml|lock)$/i
const ownMachine = /^(?:https?:\/\/)?(?:localhost|\d{1,3}(?:\.\d{1,3}){3}|\[[\da-f:.]+\])(?::\d+)?(?:\/\S*)?$/i

/** The address that a word of a message is, as it was written. Also one that may not be opened: then that can be said. */
export function addressIn(word: string): string {
  const address = word.replace(/^[<("'“„«]+/, '').replace(/[>)"'”“».,;:!?…。，]+$/, '')
  if (/^https?:\/\/\S+\.?\S*/i.test(address) || ownMachine.test(address)) return address
  const isNamed = /\.[\p{L}]{2,}(?:\/\S*)?$/u.test(address.replace(/[?#].*$/, '')) || address.includes('/')
  if (/^[\w-]{2,},[a-z]{2,4}$/i.test(address) || /^[\w-]+\.\p{L}{2,}:\d+/u.test(address)) return address
  return isNamed && !isFile.test(address) && lvNormUrl102(address) ? address : ''
}
