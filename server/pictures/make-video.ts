/*
 * Orders a video, looks after its job until that is over, and returns the bytes. If the job has an
 * address already, nothing is ordered and the looking goes on from there. Otherwise the interfaces
 * that can take the attached files are tried in turn, and the answer of the first that the server
 * knows holds the file or leads to the job's address. The latest good answer is kept in `state`,
 * from which the end, the reason for a failure and the place of the file are read.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { GEN_MEDIA_ROLES139, roleLabel134 } from '#studio/media-roles'
import type { MediaRole, SettingValues, Size } from '#studio/types'
import type { Fetched } from '../outside/guarded'
import type { SentFile } from './files'
import { fileIn, sixteenth } from './make-picture'
import { ask, form, json, type Maker, NotMade, nameOf, patience, refusal, refusedField, why } from './maker'

export interface WantedVideo {
  prompt: string
  model: string
  settings: SettingValues
  files: Partial<Record<MediaRole, SentFile[]>>
}

/** Where a server tells how its work on a video stands. Whoever knows that can go on after a restart. */
export interface Job {
  /**
   * Empty as long as nothing has been ordered. With an address, `makeVideo` skips the order, so
   * the same video isn't ordered twice.
   */
  address: string
  note(address: string): void
}

/** Why a signal ends the work for good; otherwise it goes on after a restart. */
export const takenBack = 'taken back'

/**
 * Milliseconds between two looks at a job.
 */
const betweenLooks = { own: 1000, provider: 10_000 }
/** Then a server of which nothing is heard counts as gone. */
const silence = 600_000

/** The video, or a sentence that says why there is none. */
export async function makeVideo(maker: Maker, wanted: WantedVideo, job: Job, signal: AbortSignal): Promise<Buffer> {
  // Stays empty for a job that is taken up again. Without a status it isn't over, so the loop
  // looks at least once.
  let state: Record<string, unknown> = {}
  let { address } = job
  if (!address) {
    const { answer, place } = await order(maker, wanted, signal)
    if (answer.trouble || answer.status >= 300) throw refusal(maker, wanted.model, answer)
    state = recordOf(json(answer))
    // The first answer may hold the file already. Then there is no job to note.
    const ready = await resultIn(maker, state, signal)
    if (ready) return ready
    address = jobAddress(maker, state, place)
    // Noted before the first look, so that a stop during the long wait leaves an address to go on
    // from.
    job.note(address)
  }
  // The server would go on making it before the next one.
  const forget = () => signal.reason === takenBack && void ask(maker, address, { method: 'DELETE' })
  signal.addEventListener('abort', forget, { once: true })
  // Counts from here, not from the order: a job that is taken up again has the whole hour once
  // more.
  const until = Date.now() + patience.own
  let heardAt = Date.now()
  while (!isOver(state)) {
    // Rejects as soon as the signal aborts, which ends the loop in the middle of a wait.
    await pause(maker.isOwn ? betweenLooks.own : betweenLooks.provider, undefined, { signal })
    const answer = await ask(maker, address, { signal })
    if (answer.status === 404) throw new NotMade(`${nameOf(maker)} doesn’t know of this video any more.`)
    // Another status, such as 500, changes neither `state` nor `heardAt`: a server may stumble for
    // up to ten minutes before the work is given up.
    if (answer.status === 200) {
      state = recordOf(json(answer))
      heardAt = Date.now()
    }
    if (Date.now() > until || Date.now() - heardAt > silence)
      throw refusal(maker, '', { ...answer, trouble: 'timeout' })
  }
  signal.removeEventListener('abort', forget)
  if (!isDone(state)) throw new NotMade(`${nameOf(maker)} could not make the video${why(maker, reasonIn(state))}`)
  const video = await resultIn(maker, state, signal)
  // Where a finished job names no file, it is fetched from below the job's address, without query
  // or fragment: `/videos/7?full=1` becomes `/videos/7/content`. `fileIn` returns null just for a
  // missing address, so here it gives the file or throws.
  return video ?? (await fileIn(maker, { url: `${address.replace(/[?#].*/, '')}/content` }, signal))!
}

const isDone = ({ status }: Record<string, unknown>) => /^(completed|succeeded)$/.test(textOf(status))
/**
 * A status that is in neither list, or none at all, counts as still at work.
 */
const isOver = (state: Record<string, unknown>) =>
  isDone(state) || /^(failed|cancell?ed|expired|error)$/.test(textOf(state.status))

function reasonIn({ error }: Record<string, unknown>): string {
  return textOf(isRecord(error) ? error.message : error)
}

interface Way {
  place: string
  /** What it can work from. */
  takes: readonly MediaRole[]
  /**
   * `orderBy` deletes from this what the server refuses, so each way needs an object of its own.
   */
  fields: Record<string, unknown>
  isForm?: true
}

/** There are three interfaces for videos. A server that doesn't know one says so before it makes anything. */
function waysOf(maker: Maker, wanted: WantedVideo): Way[] {
  // Two of the interfaces lie at the root of the server, not below the path of its address, such
  // as `/v1`.
  const root = new URL(maker.url).origin
  const frames = ['start', 'end'] as const
  if (!maker.isOwn) return [{ place: `${maker.url}/videos`, takes: GEN_MEDIA_ROLES139, fields: asProvider(wanted) }]
  return [
    { place: `${maker.url}/videos`, takes: ['start'], fields: asForm(wanted), isForm: true },
    { place: `${root}/video`, takes: frames, fields: asPictures(wanted) },
    { place: `${root}/sdcpp/v1/vid_gen`, takes: frames, fields: asFrames(wanted) },
  ]
}

async function order(
  maker: Maker,
  wanted: WantedVideo,
  signal: AbortSignal,
): Promise<{ answer: Fetched; place: string }> {
  const sent = Object.keys(wanted.files) as MediaRole[]
  // With a first and a last frame, the form falls out, since it takes the first alone. Leaving a
  // file out silently would give another video than the one wanted.
  const ways = waysOf(maker, wanted).filter(({ takes }) => sent.every((role) => takes.includes(role)))
  for (const way of ways) {
    const answer = await orderBy(maker, way, wanted, signal)
    // Any other answer, even a refusal, shows that the server knows this interface. Going on to
    // the next could order the video a second time.
    if (![404, 405, 501].includes(answer.status)) return { answer, place: way.place }
  }
  const [role] = sent
  throw new NotMade(
    role
      ? `${nameOf(maker)} can’t work from what is attached as “${roleLabel134(role)}”. Take it out, then try again.`
      : `${nameOf(maker)} makes no videos in a way that Vexora knows.`,
  )
}

async function orderBy(maker: Maker, { place, fields, isForm }: Way, { files }: WantedVideo, signal: AbortSignal) {
  const send = () => {
    const body = isForm
      ? form(
          fields,
          (files.start ?? []).map((file) => ({ ...file, name: 'input_reference' })),
        )
      : { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(fields) }
    return ask(maker, place, { method: 'POST', ...body, milliseconds: patience.own, signal })
  }
  let answer = await send()
  // The keys are listed once, before the first deletion, so there are at most as many new orders
  // as there were fields.
  for (const _ of Object.keys(fields)) {
    const field = refusedField(answer, fields)
    if (!field) break
    delete fields[field]
    answer = await send()
  }
  return answer
}

/** Providers choose the size by themselves. They take files as addresses, of which one with the bytes in it needs no way here. */
function asProvider({ model, prompt, settings, files }: WantedVideo): Record<string, unknown> {
  const { aspectRatio, resolution, duration, generateAudio = settings.sound } = settings
  const { cfgScale, multiShots, keepOriginalSound, characterOrientation, outputFormat } = settings
  const sent = (role: MediaRole) =>
    (files[role] ?? []).map((file) => {
      // The kind of file names both the type and the key: `image/png` gives `image_url`, and the
      // address lies under `image_url` too.
      const type = `${file.type.split('/')[0]}_url`
      return { type, [type]: { url: `data:${file.type};base64,${file.bytes.toString('base64')}` } }
    })
  const frames = [
    ...sent('start').map((one) => ({ ...one, frame_type: 'first_frame' })),
    ...sent('end').map((one) => ({ ...one, frame_type: 'last_frame' })),
  ]
  const references = [...sent('reference'), ...sent('video'), ...sent('audio')]
  const wanted = {
    ...{ model, prompt, aspect_ratio: aspectRatio, resolution, duration, generate_audio: generateAudio },
    ...{ cfg_scale: cfgScale, multi_shots: multiShots, keep_original_sound: keepOriginalSound },
    ...{ character_orientation: characterOrientation, output_format: outputFormat },
    ...(frames.length > 0 && { frame_images: frames }),
    ...(references.length > 0 && { input_references: references }),
  }
  // JSON would drop undefined values anyway, but `refusedField` goes by the keys and could
  // otherwise pick a field that was never sent.
  return Object.fromEntries(Object.entries(wanted).filter(([, value]) => value !== undefined))
}

function asForm({ model, prompt, settings }: WantedVideo): Record<string, unknown> {
  const { width, height } = sizeOf(settings)
  return { ...(model && { model }), prompt, size: `${width}x${height}`, seconds: String(secondsOf(settings)) }
}

function asPictures({ model, prompt, settings, files }: WantedVideo): Record<string, unknown> {
  return { model, prompt, ...sizeOf(settings), seconds: String(secondsOf(settings)), ...framesOf(files, 'start_image') }
}

const framesPerSecond = 16

function asFrames({ prompt, settings, files }: WantedVideo): Record<string, unknown> {
  // One frame more than the seconds hold: 5 seconds at 16 frames give 81.
  const video_frames = secondsOf(settings) * framesPerSecond + 1
  const output = { video_frames, fps: framesPerSecond, output_format: 'webm' }
  return { prompt, ...sizeOf(settings), ...output, ...framesOf(files, 'init_image') }
}

/**
 * Takes one file for each end and passes over further ones. The keys end in `_image`, which
 * `refusedField` never gives up, so a refused frame ends the order instead of vanishing from it.
 */
function framesOf({ start = [], end = [] }: WantedVideo['files'], first: string): Record<string, string> {
  const inWords = (file?: SentFile) => file?.bytes.toString('base64')
  return {
    ...(start[0] && { [first]: inWords(start[0])! }),
    ...(end[0] && { end_image: inWords(end[0])! }),
  }
}

/**
 * A duration that is missing, zero or no number becomes 5.
 */
const secondsOf = ({ duration }: SettingValues) => Number(duration) || 5

/** "720p" is the shorter side. */
function sizeOf({ aspectRatio, resolution }: SettingValues): Size {
  const [across = 16, down = 9] = textOf(aspectRatio).split(':').map(Number)
  const short = Number.parseInt(textOf(resolution), 10) || 480
  // For "16:9" and "480p" the longer side is 480 × 16 / 9, about 853, which `sixteenth` makes 848.
  // With "9:16" the same two lengths change places.
  const long = (short * Math.max(across, down)) / Math.min(across, down)
  const [width, height] = across >= down ? [long, short] : [short, long]
  return { width: sixteenth(width), height: sixteenth(height) }
}

/** It may be told whole, from the root of the server, or by the job's id alone. */
function jobAddress(maker: Maker, state: Record<string, unknown>, place: string): string {
  const told = textOf(state.polling_url) || textOf(state.poll_url)
  if (told) return new URL(told, maker.url).href
  const id = textOf(state.id)
  if (!id) throw new NotMade(`${nameOf(maker)} has answered without a video.`)
  // For job 7, `/sdcpp/v1/vid_gen` becomes `/sdcpp/v1/jobs/7`, and `/v1/videos` becomes
  // `/v1/videos/7`.
  return place.endsWith('/vid_gen') ? place.replace('vid_gen', `jobs/${id}`) : `${place}/${id}`
}

/** The places where servers put a finished video. */
async function resultIn(maker: Maker, state: Record<string, unknown>, signal: AbortSignal): Promise<Buffer | null> {
  const [url] = listOf(state.unsigned_urls)
  // The first place with a file wins. The state itself comes last, for servers that put the file
  // right beside the status.
  const places = [{ url }, recordOf(listOf(state.data)[0]), recordOf(state.result), recordOf(state.video), state]
  for (const place of places) {
    const file = await fileIn(maker, place, signal)
    if (file) return file
  }
  return null
}
