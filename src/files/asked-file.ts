/*
 * Turns a code block in an answer into a file to download when the request names one. The name
 * comes from the request and the text from the answer; a file of that name among the chat's
 * messages is fetched first, to hold the new text against it. The answer's fields are set in place
 * after the last check, so an early return leaves them as they were.
 */
import { toHandOn } from '#chats/messages/answer-text'
import type { Chat, Message } from '#core/records'
import { trackBlob } from '#files/blobs'
import { isWhole } from '#files/changes/read-answer'
import { mimeForName } from '#files/downloads'
import { keptFromStrangers, toldOf } from '#files/loads-from-whom'
import { filesSays } from '#files/says'
import { fileStore20 } from '#files/store'
import { codeBlocks } from '#rules/builds/reply-files'
import { endingOf } from '#rules/safety/paths'

const named =
  /\b([a-z\d][\w.-]*\.(?:js|py|html|css|json|txt|md|ts|jsx|tsx|php|sh|java|c|cpp|h|rb|go|xml|yml|yaml|sql|csv|log|ini|toml|env|svg|tsv))\b/i
const speaksOfFiles = /\b(?:files?|packaged?|attach(?:ment)?|download|send|save)\b/i
const orders = /^\s*(?:create|make|write|generate|build|give|send|package|put)\b/i

/** The file that a message wants to be given, by its name. */
export function fileAskOf52(text: string): string | undefined {
  const name = named.exec(text)?.[1]
  // A name alone is not enough: "Write hours.py" passes, "What does hours.py do?" doesn't.
  return name && (speaksOfFiles.test(text) || orders.test(text)) ? name : undefined
}

const aliases: Readonly<Record<string, readonly string[]>> = {
  js: ['javascript'],
  ts: ['typescript'],
  py: ['python'],
  md: ['markdown'],
  sh: ['bash', 'shell'],
  json: ['jsonc'],
}

const least = 40
const longestShown = 200_000

/** A reply with the code of a file that was asked for becomes that file. */
export async function attachAskedFile52(chat: Chat, text: string, answer: Message, read: string = ''): Promise<void> {
  const name = fileAskOf52(text)
  const { content, fileName, zipName, pdfName, imageUrl, videoUrl, failure } = answer
  if (!name || failure || fileName || zipName || pdfName || imageUrl || videoUrl || /^### \w/m.test(content)) return
  const ending = endingOf(name)
  // An untagged block stays in, while one tagged "c++" drops out.
  const blocks = codeBlocks(content).filter(({ tag }) => /^[a-z\d]*$/i.test(tag))
  const tags = [ending, ...(aliases[ending] ?? [])]
  const fitting = blocks.filter(({ tag }) => tags.includes(tag.toLowerCase()))
  // With no fitting block this is -Infinity, nothing matches it below, and the first block is
  // taken whatever its tag.
  const longest = Math.max(...fitting.map((block) => block.content.length))
  const block = fitting.find((one) => one.content.length === longest) ?? blocks[0]
  const whole = block?.content.replace(/\n+$/, '') ?? ''
  if (!block || whole.trim().length < least) return
  const written = whole.replace(/^(?:\/\/|#|--)?\s*### *[\w.-]+\.[\w-]+ *\n\n*/, '')
  const own = await attachedText(chat, name)
  // A shortened text would stand in for the user's whole file under the same name, so the answer
  // then stays as it is.
  if (own && !isWhole(written.split('\n'), { lines: own.split('\n'), request: text })) return
  const isToRead = !own && /^(?:txt|md)$/.test(ending)
  const toGive = isToRead ? toHandOn(answer, written) : written
  const kept = keptFromStrangers(toGive, name, chat, own, read)
  const { text: body } = kept
  const blob = new Blob([body], { type: mimeForName(name) })
  const rest = (content.slice(0, block.start) + content.slice(block.end)).replace(/\n{3,}/g, '\n\n').trim()
  const says = filesSays(chat)
  const line = [`${says('edit.packed', { name: `**${name}**` })} ${says('edit.tap')}`, ...toldOf(kept, says)].join(
    '\n\n',
  )
  // Past 200,000 characters the spread adds nothing: the file can be downloaded, but no
  // textArtifact159 is set.
  Object.assign(answer, {
    fileBlobUrl: trackBlob(URL.createObjectURL(blob), blob),
    fileName: name,
    fileSize: blob.size,
    content: rest ? `${line}\n\n${rest}` : line,
    ...(body.length <= longestShown && { textArtifact159: { ext: ending, name, text: body } }),
  })
}

/** A few lines of a file that the user has sent must not come back under its name. */
async function attachedText({ messages }: Chat, name: string): Promise<string> {
  const files = messages.flatMap(({ fileManifest20 = [] }) => fileManifest20)
  const id = files.findLast((file) => file.name.toLowerCase() === name.toLowerCase())?.attachmentId20
  // No such file and a file without text both give an empty string, which the caller takes as a
  // new file.
  return (id && (await fileStore20.ensure(id))?.text) || ''
}
