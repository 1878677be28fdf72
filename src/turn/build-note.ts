import { hasProject } from '#builder/plan/requirements'
import { latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { untrusted } from '#rules/wire/model-calls'
import { wantsWords } from '#wishes/answers'
import { saying } from '#wishes/patterns'

/** A file that is named comes with it, up to this length. */
const longestFile = 20_000
/** A slow model reads a small project in a few seconds. */
const smallProject = 8_000

const meansBuild = saying('ofBuild')

/** What a model is told of the finished build, where a question may be about it. */
export function buildNote(text: string, chat: Chat): string {
  const { buildJob: job } = chat
  if (!job || !hasProject(chat) || isInFlightJobStatus1(job.status) || !wantsWords(text)) return ''
  const { files = {}, failed = [], binaryFiles116: binary = {}, projectName, status } = job
  const paths = Object.keys(files)
  const readable = paths.filter((path) => !binary[path])
  const asked = text.toLowerCase()
  const named = readable.filter((path) => {
    const name = path.split('/').at(-1)!.toLowerCase()
    return name.length > 2 && asked.includes(name)
  })
  const isAtHand = latestAnswer(chat)?.buildDone === true
  // Any other question in the chat has nothing to do with it.
  if (named.length === 0 && !isAtHand && !meansBuild.test(text)) return ''
  const length = readable.reduce((sum, path) => sum + files[path]!.length, 0)
  const shown = named.length > 0 ? named : length <= smallProject ? readable : []
  const note = [
    `This chat holds a project build "${projectName || 'Project'}" (status: ${status || 'done'}). Files written: ${paths.join(', ')}.`,
    failed.length > 0 && `These files could NOT be written: ${failed.join(', ')}.`,
    'Where the question is about this build, answer it from the file contents given here. Do not start or claim a rebuild, do not return whole files, and do not present a new plan.',
  ]
  const contents = shown.map(
    (path) => `\n\n[File ${path}]\n${untrusted(files[path]!.slice(0, longestFile), 'project')}`,
  )
  return `\n\n[${note.filter(Boolean).join(' ')}]${contents.join('')}\n`
}
