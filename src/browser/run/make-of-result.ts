/*
 * Turns the result of a browser task into either a drafted build or a Markdown document. Both ways
 * start from the message that carries the task, reduce its result to the same few findings, and do
 * nothing when there is no result or no chat. The draft goes into the conversation's state and the
 * document into a new message. Both end by marking the task with what was made and saving it.
 */
import { browserSays } from '#browser/says'
import { lvLine5 } from '#browser/task/narration'
import { type BrowserTask, chatOf, lvTaskSave5 } from '#browser/task/task-record'
import { transitionConversationState20 } from '#builder/conversation'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import type { Message } from '#core/records'
import { readyToSay } from '#core/says'
import { save } from '#core/storage'
import { trackBlob } from '#files/blobs'
import { noteOf } from '#render/loading-nothing'
import { tellingOf } from '#rules/language/languages'
import { lvHost102 } from '#rules/pages/browser-address'

/** What a task has found becomes the beginning of something else: as data, so that nobody has to read it out of a reply. */

declare module '#chats/browser-cards' {
  // Merges into the interface which that module declares, so the field exists on the tasks
  // themselves. It is optional: a task of which nothing was made has none.
  interface BrowserTask {
    /** What was made of its findings last. */
    seeded77?: 'build' | 'doc'
  }
}

/**
 * Caps the requirements only. With 20 lines found, 12 become requirements and the other 8 stay
 * readable in the spec's text.
 */
const mostWanted = 12
/** Nobody has said it, so no message bears it out. */
const unsaid = { type: 'feature', polarity: 'POSITIVE', status20: 'LIVE', source_message_id: '' }

interface Findings {
  text: string
  summary: string
  url: string
  /** Empty when the page has proved it. */
  doubt: string
}

/**
 * A result without any text still gives findings, with empty strings in them; null means there was
 * no result at all.
 */
function findingsOf({ result20, url = '' }: BrowserTask): Findings | null {
  if (!result20) return null
  const { content = '', summary = '', verified, verification } = result20
  const doubt = verified ? '' : verification || 'the result could not be confirmed'
  // The summary stands in when there is no content, and the result's own address goes before the
  // one the task began with.
  return { text: (content || summary).trim(), summary, url: result20.url || url, doubt }
}

/** Builds nothing: the user still says what for, sees a plan, and allows it. */
export function lvSeedBuild77(message: Message): void {
  const found = message.lvTask && findingsOf(message.lvTask)
  const chat = chatOf(message)
  if (!found || !chat) return
  const { text, url, doubt } = found
  const proof = doubt ? `not verified — ${doubt}` : 'verified on the page'
  const specText = `Build based on these browser findings from ${url} (${proof}):\n${text || 'No findings recorded.'}`
  const lines = text.split('\n').map((line) => line.trim())
  // Blank lines are dropped before the cut and the numbering, so they use up no place and the ids
  // run from found1 without gaps. The claim is also its own quote, since the line is all there is
  // to cite.
  const requirements = lines
    .filter(Boolean)
    .slice(0, mostWanted)
    .map((claim, place) => ({ ...unsaid, claim_id: `found${place + 1}`, claim, quote: claim }))
  const stagedSpec20 = { specText, requirements, what_user_wants: specText, revision20: 0 }
  const stage = () =>
    transitionConversationState20(chat, {
      stagedSpec20,
      seedSpec20: requirements.length > 0 ? stagedSpec20 : null,
      specConfirmed20: false,
      stage: 'AWAITING_DESCRIPTION',
    })
  guard('Beginning a build with what a task has found', stage, undefined)
  save(chat)
  lvLine5(
    message,
    "I've drafted the build from these findings — tell me what the app is for and what it should do, then say build it and I'll draw up the plan.",
  )
  finish(message, 'build')
}

/**
 * The section with the whole findings takes the content itself and not the text of the findings,
 * which may be the summary: a result with only a summary would otherwise print it twice.
 */
export async function lvSeedDoc77(message: Message): Promise<void> {
  const task = message.lvTask
  const found = task && findingsOf(task)
  const chat = chatOf(message)
  if (!found || !chat) return
  const { summary, url, doubt } = found
  const telling = tellingOf('', chat.messages)
  // Has to be awaited before browserSays is called with the same telling, because the headings
  // below are put together at once.
  await readyToSay(telling)
  const says = browserSays(telling)
  const blob = noteOf([
    `# ${says('findings.title', { host: task.host || lvHost102(task.url ?? '') })}`,
    '',
    says('findings.source', { url }),
    doubt ? says('findings.doubted', { why: doubt }) : says('findings.verified'),
    '',
    `## ${says('findings.summary')}`,
    '',
    summary,
    '',
    `## ${says('findings.whole')}`,
    '',
    task.result20?.content ?? '',
  ])
  // Each run of characters other than ASCII letters, digits, underscore, dot and hyphen becomes
  // one hyphen: the host shop.example:8080 gives findings-shop.example-8080.md.
  const name = `findings-${task.host || 'browser'}.md`.replace(/[^\w.-]+/g, '-')
  await postAssistant20(chat, says('findings.here'), {
    fileBlobUrl: trackBlob(URL.createObjectURL(blob), blob),
    fileName: name,
    fileSize: blob.size,
    // The address ends with the page, its text doesn't.
    textArtifact159: { ext: 'md', name, text: await blob.text() },
  })
  finish(message, 'doc')
}

/**
 * Comes last in both ways, so a document whose posting throws leaves the task unmarked. A later
 * seeding overwrites the mark of an earlier one.
 */
function finish(message: Message, made: BrowserTask['seeded77']): void {
  Object.assign(message.lvTask!, { seeded77: made })
  lvTaskSave5(message)
}
