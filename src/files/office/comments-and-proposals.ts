import type { OfficePackage } from '#files/office/package'
import { readXml, type XmlListener } from '#files/xml'
import { oneLine, safely, shorten } from '#rules/text'

/** Beside each comment stand the first words that it is about. */
const mostWords = 80

interface Comment {
  author: string
  text: string
  about: string
}

interface Change {
  author: string
  /** Words that were taken out, and those that were put in. */
  out: string
  put: string
}

/**
 * What stands beside the text of a Word file: its comments, and what somebody has proposed to change. In a contract, people
 * ask about just that. The text itself is read as if all of it were accepted. `hear` listens while it is read.
 */
export function marginOf(office: OfficePackage): { hear: XmlListener; hasChanges(): boolean; told(): string } {
  const comments = safely(() => commentsIn(office), new Map<string, Comment>())
  const changes: Change[] = []
  const open = new Set<string>()
  const marks: { author: string; isOut: boolean }[] = []
  let [isText, isSame] = [false, false]
  const hear: XmlListener = {
    open(name, { 'w:id': id = '', 'w:author': author = '' }) {
      isText = name === 'w:t' || name === 'w:delText'
      if (name === 'w:p') isSame = false
      else if (name === 'w:commentRangeStart') open.add(id)
      else if (name === 'w:commentRangeEnd') open.delete(id)
      else if (name === 'w:ins' || name === 'w:del') marks.push({ author, isOut: name === 'w:del' })
    },
    text(piece) {
      if (!isText) return
      const mark = marks.at(-1)
      if (!mark?.isOut) for (const id of open) if (comments.has(id)) comments.get(id)!.about += piece
      // What was put in the place of something is one change with it.
      if (mark && !(isSame && changes.at(-1)!.author === mark.author))
        changes.push({ author: mark.author, out: '', put: '' })
      if (mark) changes.at(-1)![mark.isOut ? 'out' : 'put'] += piece
      isSame = mark !== undefined
    },
    close(name) {
      isText = false
      if (name === 'w:ins' || name === 'w:del') marks.pop()
    },
  }
  const told = () =>
    [
      ...(comments.size > 0 ? ['[Comments in the margin]', ...Array.from(comments.values(), lineOfComment)] : []),
      ...(changes.length > 0
        ? ['[Tracked changes, read above as if they were accepted]', ...changes.map(lineOfChange)]
        : []),
    ].join('\n')
  return { hear, hasChanges: () => changes.length > 0, told }
}

function commentsIn(office: OfficePackage): Map<string, Comment> {
  const comments = new Map<string, Comment>()
  if (!office.has('word/comments.xml')) return comments
  let last: Comment | undefined
  let isText = false
  readXml(office.part('word/comments.xml'), {
    open(name, attributes) {
      isText = name === 'w:t'
      if (name === 'w:comment') {
        last = { author: attributes['w:author'] ?? '', text: '', about: '' }
        comments.set(attributes['w:id'] ?? '', last)
      } else if (name === 'w:p' && last) last.text += ' '
    },
    text(piece) {
      if (isText && last) last.text += piece
    },
    close: () => {
      isText = false
    },
  })
  return comments
}

const lineOfComment = ({ author, text, about }: Comment) =>
  `• ${author}${about.trim() ? ` on “${shorten(oneLine(about), mostWords)}”` : ''}: ${oneLine(text)}`

function lineOfChange({ author, out, put }: Change): string {
  const [gone, now] = [out, put].map((words) => `“${oneLine(words)}”`)
  if (!out.trim()) return `• ${author} put in ${now}`
  return put.trim() ? `• ${author} put ${now} in the place of ${gone}` : `• ${author} took out ${gone}`
}
