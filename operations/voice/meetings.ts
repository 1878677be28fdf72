/*
 * Works on recorded meetings: it labels segments with speakers, has audio diarised, answers
 * questions from timed segments and updates task cards. Labelling and the celebration are computed
 * here without an adapter; the rest goes through rows. Segments are cleaned in two ways, since
 * labelling keeps each of them, while quoting drops those without a time or words.
 */
import type { Adapters } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import {
  type Answer,
  all,
  approval,
  asGiven,
  id,
  invalid,
  missing,
  given as needsGiven,
  number,
  ready,
  record,
  redactRecord,
  row,
  span,
  text,
  trimmed,
  whole,
} from '#operations/voice/frame'
import { recordOf } from '#rules/record'

/**
 * The seconds of one day, the upper bound for the start and end of a labelled segment.
 */
const day = 86_400

/** Who spoke is what the recording says, under the names that the caller gives. Nobody is guessed. */
function labelMeetingTranscriptSpeakersR11(given?: Given<'segments' | 'speakerLabels'>) {
  const input = recordOf(given)
  const labels = record(input.speakerLabels)
  // A time that comes out as null becomes 0, so the segment keeps its place. `Object.hasOwn` stops
  // an identifier such as 'constructor' from finding an inherited property as its label. With
  // labels `{ s1: 'Host' }`, speaker s1 is shown as Host and s2, which has no label, as s2.
  const segments = all(input.segments).map((segment) => {
    const speakerId = id(segment.speakerId)
    return {
      start: number(segment.start, 0, day) ?? 0,
      end: number(segment.end, 0, day) ?? 0,
      speakerId,
      speakerLabel: text((Object.hasOwn(labels, speakerId) && labels[speakerId]) || speakerId, 100),
      text: whole(segment.text),
    }
  })
  // One segment with a speaker is enough, and the others keep an empty identifier and label. An
  // empty list has none, so it is answered as missing.
  return segments.some(({ speakerId }) => speakerId)
    ? ready('speaker-labelled-transcript', { segments })
    : missing('transcript segments with the speaker identifiers of a diarisation')
}

const diarise = row({
  adapter: 'diariseMeetingAudio',
  reads: { audioBlob: asGiven },
  needs: [needsGiven(['audioBlob'], 'audio-or-segments-required', 'Audio or already diarised segments are required.')],
  fixed: { returnSpeakerIds: true, faceRecognition: false },
  absent: 'The diarisation of recordings is not available.',
})

async function buildSpeakerDiarisationR11(
  given?: Given<'segments' | 'speakerLabels' | 'audioBlob'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  // An array of segments, even an empty one, selects labelling, and a recording sent with it is
  // then not used. To have audio diarised, the caller must leave `segments` out.
  return Array.isArray(recordOf(given).segments) ? labelMeetingTranscriptSpeakersR11(given) : diarise(given, adapters)
}

function buildBoardCompletionCelebrationR11(given?: Given<'cardId'>) {
  const cardId = id(recordOf(given).cardId)
  if (!cardId) return invalid('card-id-required', 'A completed task-card identifier is required.')
  // Only a description is returned. Nothing is played here, and the flag tells whoever shows it to
  // wait for the confirmed completion.
  const look = { animation: 'board-move', confetti: true, executeOnlyAfterConfirmedCompletion: true }
  return ready('celebration-descriptor', { cardId, event: 'task-completed', ...look })
}

/** What can be quoted with its time. */
const quotable = (value: unknown) =>
  all(value).flatMap((segment) => {
    const at = span(segment)
    const said = whole(segment.text)
    // Trimming serves the test alone, so the quoted words keep their own spacing. An empty speaker
    // identifier becomes null.
    return at && said.trim() ? [{ ...at, speakerId: id(segment.speakerId) || null, text: said }] : []
  })

/**
 * The transcript row tests segments twice. The first need looks at the raw input, the second at
 * what `quotable` left: one segment without a usable time passes the first with a length of 1 and
 * fails the second with 0, so the caller learns that times are lacking.
 */
export const meetings = {
  labelMeetingTranscriptSpeakersR11,
  buildSpeakerDiarisationR11,
  buildBoardCompletionCelebrationR11,

  createSharedVoiceRoomR11: row({
    adapter: 'createSharedVoiceRoom',
    reads: { roomId: id },
    needs: [approval],
    fixed: { sharedBoard: true, participantStreamCount: 0, requireSeparateParticipantConsent: true },
    absent: 'The signalling of shared rooms is not available.',
  }),

  resolveMeetingFollowUpCardR11: row({
    adapter: 'updateExistingMeetingCard',
    reads: { existingCardId: id, update: redactRecord },
    needs: [[({ existingCardId }) => existingCardId !== '', 'MISSING', 'the identifier of an existing task card']],
    // The row reads `existingCardId`, but the adapter gets it as `cardId`.
    payload: ({ existingCardId, update }) => ({ cardId: existingCardId, update }),
    fixed: { createDuplicate: false },
    absent: 'The store of task cards is not available.',
  }),

  buildTimestampLinkedMeetingAnswerR11: row({
    adapter: 'answerFromMeetingTranscript',
    reads: { question: (value) => trimmed(value, 1000), segments: quotable },
    needs: [
      [
        ({ question }, { segments }) => question !== '' && Array.isArray(segments) && segments.length > 0,
        'meeting-question-and-transcript-required',
        'A question and timestamped meeting transcript are required.',
      ],
      [({ segments }) => segments.length > 0, 'MISSING', 'timestamped segments of the meeting transcript'],
    ],
    fixed: { includeTimestampLinks: true, livePerSpeakerCaptions: true },
    absent: 'The answering from meeting transcripts is not available.',
  }),
}
