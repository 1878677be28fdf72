import type { Refused } from '#rules/wire/relay-routes'

/** What the relay takes and gives where models are asked, connected and listed, and where speech is heard and spoken. */

/**
 * What POST `/chat` and the other model routes of the relay give when no model has answered. A streamed answer brings
 * lines that begin with ":" while a slow model is at work: whoever reads them needn't give up.
 */
export interface ModelsFailed {
  status: 'provider_error'
  code: string
  retryable: boolean
  /** For people: which server has failed, and how. Empty when none could be asked. */
  userMessage: string
  legs: { leg: string; code: string }[]
  /** When the first service wants to be asked again, in milliseconds since 1970. */
  soonestReset?: number
}

/** The code of `/chat` when the relay has no model of its own, but the key of a provider for its routes below. */
export const ASK_PROVIDER = 'ASK_PROVIDER'

/**
 * GET `/model` of the relay: the server of the model that answers by default. `/listener` is the one that turns speech into
 * text, `/makers/image` and `/makers/video` are those that make pictures and videos.
 */
export interface ConnectedServer {
  ok: true
  /** Where it was set: by whoever runs the server, on the page, or nowhere, so that the usual address is tried. */
  from: 'environment' | 'page' | 'nowhere'
  url: string
  /** Empty: the first that the server offers. */
  name: string
  hasKey: boolean
  /** Whether this page may change it: only on the machine itself, and where the environment says nothing. */
  mayChange: boolean
  /** Whether anybody does the work: also a model that nobody has set, but that was found at the usual address. */
  isThere: boolean
}

/**
 * POST to the same: tries the server and keeps it when it does its work, which can take `PATIENCE.relay.trial`. The reply is
 * a `ConnectedServer` or a `ServerRefused`. DELETE forgets it and replies with the `ConnectedServer` of then.
 */
export interface ServerToConnect {
  /** Without one, the connected server stays, with its key: only its model changes. */
  url?: string
  key?: string
  name?: string
}

/** GET `/model/offered` and so on: the models of the connected server. Empty when it doesn't tell. */
export interface ModelsOffered {
  ok: true
  models: string[]
}

/** GET `/sight?model=`: whether the model that would answer can look at pictures. Null when its server doesn't tell. */
export interface Sight {
  ok: true
  /** Empty when none can be asked. */
  model: string
  sees: boolean | null
  /** How many tokens it takes at once, where that is known. */
  context?: number
}

export interface ServerRefused extends Refused {
  code: 'SET_ELSEWHERE' | 'ADDRESS' | 'KEY' | 'NAME' | 'NO_ANSWER'
  /** The models that the server offers, when the name was wrong. */
  models?: string[]
}

/**
 * POST `/deepseek/messages` and `/anthropic/v1/messages` take the Messages body, `/openai/chat/completions` that of chat
 * completions, each with `purpose` and perhaps `route`. They give the provider's own event stream. A refusal has the
 * provider's status, `Retry-After` and `request-id`; a route that is not set up says 401 with this code.
 */
export interface RouteNotSetUp extends Refused {
  code: 'MISSING_CREDENTIAL' | 'NO_GROQ_KEY'
}

/** POST `/deepseek/files`; `data` is Base64. */
export interface FileToHandOn {
  filename: string
  mime: string
  data: string
  purpose: string
}
export interface FileHandedOn {
  ok: true
  file_id: string
}

/**
 * POST `/groq/transcribe` gives what is said in a piece of sound, and nothing where nobody speaks. A refusal has a
 * `code`: "NO_GROQ_KEY" where no such server is set up, else as in `ModelsFailed`.
 */
export interface SpeechToHear {
  /** Base64. */
  audio: string
  mimeType: string
  /** As in "fr-fr". Without it the server finds out. */
  language?: string
}
export interface SpeechHeard {
  text: string
}

/** POST `/tts` gives a WAV file of one form, whoever speaks: 24,000 samples a second, behind a header of 44 bytes. */
export interface TextToSay {
  /** Of which 4,000 characters are spoken. */
  text: string
  purpose: 'chat'
  /** As `serverVoice` in the library of voices. */
  voice: string
  /** As in "fr-FR". Without it the server finds out. */
  language?: string
}
export type SpeechMade = { ok: true /** Base64. */; audio: string; mime: string } | { ok: false; error: string }

/** GET `/deepseek/models`, `/openai/models` and `/anthropic/models`. What the provider doesn't tell is missing. */
export interface OfferedModels {
  ok: true
  models: { id: string; name: string; ctx?: number; maxTokens?: number; modalities?: string[] }[]
}

/** POST `/deepseek/tools/search`. */
export interface SearchToHandOn {
  query: string
  count: number
  need_content: false
  ori_question: string
  purpose: 'search'
}
export interface SearchHandedOn {
  results: { title?: string; url: string; snippet?: string; summary?: string }[]
}

/** POST `/deepseek/tools/fetch`; the text is Markdown. */
export interface PageToFetch {
  url: string
  purpose: 'fetch'
}
export interface PageFetched {
  text: string
  url?: string
}
