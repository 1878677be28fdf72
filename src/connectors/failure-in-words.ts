/*
 * Turns a connector's failed answer into one sentence for the user. The tables of sentences are
 * keyed by error code and build on each other by spreading, so an entry written after the spread
 * replaces the inherited one. Each exported function binds one table to errorLine, which gives an
 * empty string for a success and a general sentence for a code its table lacks.
 */
import type { ConnectorAnswer } from '#connectors/ask-service'
import { recordOf } from '#rules/record'

type Words = Readonly<Record<string, string | ((answer: Partial<ConnectorAnswer>) => string)>>

const noAnswer = 'The service did not answer that just now.'

const errors: Words = {
  not_connected: 'That service is not connected yet — connect it in its Settings row first.',
  token_invalid: 'The sign-in for that service has expired — reconnect it in its Settings row.',
  scope_missing: 'That needs a permission the service has not granted — open its Settings row and add the permission.',
  key_storage_unavailable: 'API-key storage is not set up on the Worker yet.',
  unknown_service: 'That service can’t be connected yet.',
  unknown_op: 'That action is not available for this service.',
  // With both fields present only `missing` is shown; with neither, the sentence ends after "that
  // request".
  invalid_request: ({ missing, detail }) =>
    detail && !missing
      ? `That can’t be asked for like this (${detail}).`
      : `Something is missing from that request${inBrackets(missing)}.`,
  not_found: 'That item was not found on the service.',
  provider_refused: ({ detail }) => `The service refused that${inBrackets(detail)}.`,
  provider_rate_limited: 'The service is busy — try again in a moment.',
  blocked_host: 'That service is not on the approved list.',
}

const mailErrors: Words = {
  ...errors,
  unknown_alias: 'That send-as address is not on the Gmail account.',
  // Without a detail the template ends in a space, which the trim takes off.
  google_native: ({ detail }) =>
    `That file lives in Google Docs, Sheets or Slides — open it in its own app instead. ${detail ?? ''}`.trim(),
  // An empty detail also gets the advice, which `??` would not do.
  sheet_guard: ({ detail }) =>
    `That is a Google Sheet — a whole-file upload would discard its other tabs. ${detail || 'Add rows or update a range instead.'}`,
  request_too_large: ({ detail }) => `${detail || 'That file is over the cap'}.`,
  unsubscribe_mailto: ({ address }) => `That sender only offers unsubscribe by email${inBrackets(address)}.`,
}

const uploadErrors: Words = {
  ...errors,
  not_configured: 'That service is not set up on the Worker yet — the app owner needs to register it first.',
  use_upload: 'That action uploads a file — use the upload button in its detail screen.',
  host_not_allowed: 'That link is not on the approved list, so it was not fetched — the link itself is shown above.',
  request_too_large: 'That file is over the 25 MB cap.',
}

const driveErrors: Words = {
  ...uploadErrors,
  // Replaces the fixed 25 MB sentence inherited from the uploads, so that a detail can name the
  // limit that applied.
  request_too_large: ({ detail }) => `${detail || 'That file is over the cap'}.`,
}

export const errLine112 = (answer: unknown): string => errorLine(mailErrors, answer)
export const errLine113 = (answer: unknown): string => errorLine(uploadErrors, answer)
export const errLine114 = (answer: unknown): string => errorLine(driveErrors, answer)

/** One sentence for an answer that is a failure, or for what was thrown in its place. */
function errorLine(words: Words, answer: unknown): string {
  if (!answer) return 'The service did not answer.'
  const { ok, error } = recordOf(answer)
  // Only a literal true is a success; an answer without `ok` is told as a failure.
  if (ok === true) return ''
  // The own-property check keeps a code such as "constructor" from finding a function every object
  // inherits, which the next line would call.
  const line = typeof error === 'string' && Object.hasOwn(words, error) ? words[error]! : noAnswer
  return typeof line === 'string' ? line : line(recordOf(answer))
}

/** Behind a sentence, where there is something to add. */
export const inBrackets = (text: unknown): string => (text ? ` (${text})` : '')
