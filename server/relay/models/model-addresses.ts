import { MODEL_LEGS } from '#rules/wire/models-by-service'
import { typedAddress } from '#rules/wire/typed-addresses'
import type { Environment } from '../../environment'

/** One way to a language model: a server with the chat-completions interface. */
export interface Leg {
  id: string
  url: string
  key: string
  /** What the leg answers with when nobody asks for one of its models. Empty: the first that the server lists. */
  model: string
  /** Somebody has named its address; otherwise it is only tried. */
  isSet?: boolean
  /** The page asks it by itself, so it is only asked for what goes on without the page. */
  isProvider?: true
  /** It takes and gives messages made of blocks. */
  speaksMessages?: boolean
}

export const LOCAL = 'local'

/** Where local model servers listen. */
const usualUrl = 'http://127.0.0.1:11434/v1'

/**
 * `MODEL_URL`, `MODEL_KEY` and `MODEL_NAME` describe the model that answers by default. Any other leg is there once
 * it has an address, such as `GROQ_URL` with `GROQ_KEY` and `GROQ_MODEL`.
 */
export function readLegs(environment: Environment): Leg[] {
  const text = (name: string) => environment[name]?.trim() ?? ''
  const local = {
    id: LOCAL,
    url: address('MODEL_URL', text('MODEL_URL') || usualUrl),
    key: text('MODEL_KEY'),
    model: text('MODEL_NAME'),
    isSet: text('MODEL_URL') !== '',
  }
  const others = relayLegs.flatMap(({ leg, models }) => {
    const name = leg.toUpperCase()
    const url = text(`${name}_URL`)
    if (!url) return []
    return {
      id: leg,
      url: address(`${name}_URL`, url),
      key: text(`${name}_KEY`),
      model: text(`${name}_MODEL`) || models[0]!,
    }
  })
  return [local, ...others]
}

/** The user's own endpoint is reached through the live-view worker, which keeps its key. */
export const relayLegs: typeof MODEL_LEGS = MODEL_LEGS.filter(({ leg }) => leg !== 'custom')

/** These addresses are shown to the user, so no key may hide in one. */
export function plainAddress(typed: string): string {
  const text = typedAddress(typed)
  if (!URL.canParse(text) || !/^https?:\/\//i.test(text)) return ''
  const { username, search, hash } = new URL(text)
  return username || search || hash ? '' : text.replace(/\/+$/, '').replace(/\/chat\/completions$/, '')
}

export function address(name: string, text: string): string {
  const plain = plainAddress(text)
  if (plain) return plain
  throw new Error(
    `${name} has to be a plain address such as ${usualUrl}. A key goes into ${name.replace('URL', 'KEY')}.`,
  )
}
