/*
 * Shapes the results of a speech recognition into answers: timed words and segments, the language,
 * a verdict on silence, conditioning text, token lists and cleaned text. Input is read field by
 * field; in lists of words or segments an unreadable entry is dropped, while a single unreadable
 * measure or threshold refuses the answer. Timings need the caller's word that the model really
 * supplies them. Translation and the trimming of silence are handed to adapters.
 */
import type { Given } from '#operations/kit/read'
import {
  type Answer,
  all,
  asGiven,
  consent,
  invalid,
  list,
  missing,
  given as needsGiven,
  number,
  ready,
  record,
  row,
  type Span,
  span,
  text,
  trimmed,
  upTo,
  whole,
} from '#operations/voice/frame'
import { isRecord, recordOf } from '#rules/record'

/** What was heard counts as it was told. Nothing here is worked out, spread or guessed. */

export interface Word extends Span {
  text: string
  /**
   * Null when no number from 0 to 1 was told; the word is kept all the same.
   */
  confidence: number | null
}

export function buildWordTimestampTranscriptR11(given?: Given<'words' | 'legCapabilityVerified'>) {
  const { words: told, legCapabilityVerified } = recordOf(given)
  // Checked before the words are looked at, so timings without this proof are turned down even if
  // they look complete.
  if (legCapabilityVerified !== true) {
    return missing('word timestamps of the transcription, which the model on this device does not prove')
  }
  const words = all(told).flatMap((word): Word[] => {
    const at = span(word)
    const said = text(word.text, 200)
    // A word needs a usable span and text that isn't blank. Returning an empty array drops this
    // word alone, and the text goes on untrimmed.
    return at && said.trim() ? [{ text: said, ...at, confidence: number(word.confidence, 0, 1) }] : []
  })
  return words.length > 0
    ? ready('word-timestamps', { words, generatedTimings: false })
    : missing('word-level timestamps from the active transcription')
}

/**
 * The cut to 30 comes before the filter, so unreadable shares use up places. The shares are not
 * scaled to add up to 1: { en: 0.9, de: 1.4 } gives { en: 0.9 }.
 */
const probabilitiesFrom = (value: unknown): Record<string, number> =>
  Object.fromEntries(
    Object.entries(record(value))
      .slice(0, 30)
      .map(([language, share]) => [text(language, 20), number(share, 0, 1)] as const)
      .filter((entry): entry is [string, number] => entry[1] !== null),
  )

function buildSegmentTimestampTranscriptR11(given?: Given<'segments' | 'legCapabilityVerified'>) {
  const { segments: told, legCapabilityVerified } = recordOf(given)
  if (legCapabilityVerified !== true) {
    return missing('segment timestamps and language probabilities of the transcription')
  }
  const segments = all(told).flatMap((segment) => {
    const at = span(segment)
    const languageProbabilities = probabilitiesFrom(segment.languageProbabilities)
    // Unlike a word, a segment with valid times stays even when its text is empty.
    return at ? [{ ...at, text: whole(segment.text), languageProbabilities }] : []
  })
  return segments.length > 0
    ? ready('segment-timestamps', { segments, probabilitiesCopiedOnly: true })
    : missing('segment timestamps from the active transcription')
}

function buildDetectedLanguageConfidenceR11(given?: Given<'language' | 'confidence'>) {
  const input = recordOf(given)
  const language = trimmed(input.language, 20)
  const confidence = number(input.confidence, 0, 1)
  // Compared with null, because a confidence of 0 is a valid result and must not be refused.
  return language && confidence !== null
    ? ready('language-detected', { language, confidence, source: 'transcription-result' })
    : invalid('language-confidence-required', 'The transcription result must supply a language and confidence.')
}

function prepareTemperatureFallbackDecodingR11(input?: Given<'temperatureLadder'>) {
  const temperatures = list(recordOf(input).temperatureLadder, 20).map((step) => number(step, 0, 2))
  // One bad step refuses the whole ladder, since dropping it would change the order of attempts
  // that was approved: [0, 0.4, 3] is read as [0, 0.4, null] and answers missing.
  return temperatures.length > 0 && !temperatures.includes(null)
    ? ready('decoding-ladder', { temperatures, fallbackOnlyAfterPriorAttempt: true })
    : missing('an approved temperature ladder')
}

/** Silence makes some models write down what nobody said. */
function validateTranscriptNoSpeechGuardsR11(given?: Given<'policy' | 'result'>): Answer {
  const { policy, result } = recordOf(given)
  const share = (from: unknown, name: string) => number(recordOf(from)[name], 0, 1)
  const limits = [share(policy, 'noSpeechThreshold'), share(policy, 'hallucinationThreshold')] as const
  const noSpeechProbability = share(result, 'noSpeechProbability')
  const hallucinationScore = share(result, 'hallucinationScore')
  // Zero is a valid threshold or score, hence null and not falsiness. Past this line the four
  // values are known to be numbers.
  if (limits[0] === null || limits[1] === null || noSpeechProbability === null || hallucinationScore === null) {
    return missing('configured no-speech and hallucination thresholds with measured scores')
  }
  // Both scores must lie below their limits; one that reaches its limit withholds the text. With a
  // no-speech limit of 0.6, a probability of 0.6 is withheld and 0.59 goes on to the second test.
  const acceptTranscript = noSpeechProbability < limits[0] && hallucinationScore < limits[1]
  const status = acceptTranscript ? 'accepted' : 'withheld'
  return { ok: acceptTranscript, status, acceptTranscript, noSpeechProbability, hallucinationScore }
}

/** Names and words to listen for, and what was said last: data, never orders. */
function buildTranscriptConditioningR11(given?: Given<'initialPrompt' | 'previousText'>) {
  const input = recordOf(given)
  // The previous text is cut from the front, because its end is what leads into the next words.
  // The cut may split a surrogate pair, and the replace removes the half that is left at the
  // start. The maximum of 3000 is the sum of both limits, 1000 and 2000.
  return ready('conditioning-ready', {
    initialPrompt: trimmed(input.initialPrompt, 1000),
    previousText: whole(input.previousText)
      .slice(-2000)
      .replace(/^[\uDC00-\uDFFF]/, '')
      .trim(),
    treatAsVocabularyData: true,
    maximumCharacters: 3000,
  })
}

function buildNonSpeechTokenSuppressionR11(input?: Given<'nonSpeechTokenIds'>) {
  const told = list(recordOf(input).nonSpeechTokenIds, 500).map((entry) => number(entry, 0, Number.MAX_SAFE_INTEGER))
  // Number.isInteger(null) is false, so unreadable entries go together with fractions. The Set
  // keeps the first of equal IDs: [5, 5, 2.5, 3] gives [5, 3].
  const tokenIds = [...new Set(told.filter((entry) => Number.isInteger(entry)))]
  return tokenIds.length > 0
    ? ready('token-suppression-list', { tokenIds, source: 'model-token-catalogue' })
    : missing('the non-speech tokens of the active model')
}

/** One way to write blanks and letters; no word and no mark changes. */
export function normalised(value: unknown): string {
  // Line ends are unified before the split, or a carriage return would stay at the end of a line.
  // Runs of blanks shrink to one before the ends are stripped, which is why removing a single
  // blank there is enough. Empty lines between others stay, and the last trim takes those at the
  // start and end.
  return whole(value)
    .normalize('NFKC')
    .replace(/\r\n?/g, '\n')
    .split('\n')
    .map((line) => line.replace(/[\t\u00A0 ]+/g, ' ').replace(/^ | $/g, ''))
    .join('\n')
    .trim()
}

function normaliseTranscriptTextR11(input?: Given<'text'> | string) {
  // Takes the bare string as well as an object that holds it under text.
  const said = normalised(isRecord(input) ? recordOf(input).text : input)
  return ready('transcript-normalised', { text: said, wordsRewritten: false, punctuationRewritten: false })
}

/**
 * The translation row looks for legCapabilityVerified in the raw input, because its reads don't
 * take that flag up. It must be a literal true there too.
 */
export const transcripts = {
  buildWordTimestampTranscriptR11,
  buildSegmentTimestampTranscriptR11,
  buildDetectedLanguageConfidenceR11,
  prepareTemperatureFallbackDecodingR11,
  validateTranscriptNoSpeechGuardsR11,
  buildTranscriptConditioningR11,
  buildNonSpeechTokenSuppressionR11,
  normaliseTranscriptTextR11,

  prepareSpeechTranslationTaskR11: row({
    adapter: 'translateSpeechTranscript',
    reads: { text: (value) => whole(value).trim(), sourceLanguage: upTo(20) },
    needs: [
      [
        (_, input) => input.legCapabilityVerified === true,
        'MISSING',
        'a verified speech translation of the chosen relay leg',
      ],
      [(fields) => fields.text !== '', 'transcript-text-required', 'Transcript text is required for translation.'],
    ],
    fixed: { task: 'translate', targetLanguage: 'en', separateTask: true },
    absent: 'The translation of speech is not available.',
  }),

  prepareSilenceTrimVadPassR11: row({
    adapter: 'trimSilenceWithVad',
    reads: { audioBuffer: asGiven },
    needs: [
      consent('audioProcessingConsent', 'audio preprocessing'),
      needsGiven(['audioBuffer'], 'audio-buffer-required', 'An in-memory audio buffer is required.'),
    ],
    fixed: { keepAudioInMemory: true, noDiskWrite: true },
    absent: 'The trimming of silence is not available.',
  }),
}
