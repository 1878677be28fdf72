/*
 * Estimates the tokens of messages, and reads the real count out of a usage record. An estimate
 * adds up from blocks to a message and from messages to a list, with pictures priced by their
 * sides and other blocks by the length of their text. The usage record goes its own way: it shares
 * no state with the estimates and gives a full result or undefined.
 */
import { isRecord, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { type Block, blocksOf, type HistoryMessage } from '#rules/wire/messages-history'

/** Guesses of what a request will cost. Once the provider has answered, its own count is what holds. */

const leastSide = 544
const shrunkBy = 3
const patch = 14
const mostForPicture = 1024

/** The size in which a picture reaches the model. */
export function deepSeekRequestImageDimensions(width: number, height: number): { width: number; height: number } {
  // Zero, negative numbers and NaN all end at the least side, so floor(544 / 3) = 181 is the
  // smallest result. The side has to be raised before it is divided, since the minimum applies to
  // the unshrunk picture.
  const side = (pixels: unknown) => Math.floor(Math.max(leastSide, Math.floor(Number(pixels)) || 0) / shrunkBy)
  return { width: side(width), height: side(height) }
}

export function deepSeekImageTokens(width: number, height: number): number {
  return safely(() => {
    const size = deepSeekRequestImageDimensions(width, height)
    const [columns, rows] = [Math.ceil(size.width / patch), Math.ceil(size.height / patch)]
    // For 1024 × 768 the size is 341 × 256, which makes 25 columns and 19 rows: 19 × 26 + 2 = 496.
    // For 4000 × 3000 the sum would be 6986, so the cap of 1024 holds.
    return Math.min(mostForPicture, rows * (columns + 1) + 2)
  }, mostForPicture)
}

const overhead = 4

export function priceTextBlock(text?: string | null): number {
  return Math.ceil(String(text ?? '').length / 4) + overhead
}

export function priceMessage(message?: HistoryMessage | null): number {
  return blocksOf(message?.content).reduce((total, block) => total + priceBlock(block), overhead)
}

function priceBlock({ type, text, source, input, content }: Block): number {
  if (type === 'text') return typeof text === 'string' ? priceTextBlock(text) : 0
  // With neither input nor content the JSON text is a pair of quotes, which costs 1 + 4 = 5.
  if (type === 'tool_use' || type === 'tool_result') return priceTextBlock(JSON.stringify(input ?? content ?? ''))
  if (type !== 'image' || !isRecord(source)) return 0
  // The provider counts files that it has been given before.
  if (source.type === 'file_id' || source.file_id) return 0
  const { width, height } = source
  // A picture with a missing or zero side is priced as seven characters of text: 2 + 4 = 6.
  return width && height ? deepSeekImageTokens(Number(width), Number(height)) : priceTextBlock('[image]')
}

export function estimateTurnTokens(messages: unknown): number {
  return Array.isArray(messages) ? messages.reduce((total, message) => total + priceMessage(message), 0) : 0
}

export interface TurnUsage {
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
  total: number
}

/** What a call has cost. Nothing rather than something wrong: for a broken count, or that of another request. */
export function deriveTurnTokenUsage(usage: unknown, sent?: unknown, priced?: unknown): TurnUsage | undefined {
  if (!isRecord(usage)) return undefined
  // The defaults replace undefined only. A cache count of null stays null, fails the check below
  // and makes the whole usage undefined.
  const { input_tokens, output_tokens, cache_read_input_tokens = 0, cache_creation_input_tokens = 0 } = recordOf(usage)
  const counts = [input_tokens, output_tokens, cache_read_input_tokens, cache_creation_input_tokens]
  // A mismatch takes two given keys; with one missing, the count is accepted.
  const isOther = isGiven(sent) && isGiven(priced) && sent !== priced
  if (isOther || !counts.every(isCount)) return undefined
  const [input, output, cacheRead, cacheWrite] = counts as [number, number, number, number]
  // Cached tokens are reported beside the total and are not added to it.
  return { input, output, cacheRead, cacheWrite, total: input + output }
}

const isGiven = (key: unknown): boolean => key !== undefined && key !== null
const isCount = (value: unknown): boolean => Number.isSafeInteger(value) && (value as number) >= 0
