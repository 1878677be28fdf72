/*
 * Turns mails into Markdown for the chat, worded in the language of what the user said: rows of a
 * numbered list, or one mail to be read. Both views pass the mail's own words through `literal`,
 * so that a subject or name isn't taken for markup. `wholeText` hands out the plain text instead,
 * quotes included.
 */
import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { literal } from '#rules/language/literal'
import { type Mail, whenWord } from '#rules/records/mails'
import { cut, oneLine, shortenTitle } from '#rules/text'
import { writersShown } from '#understand/branches/mail-people'
import { understandSays } from '#understand/says'

/** As the rows of a numbered list. */
export async function mailRows(mails: readonly Mail[], said: string, allUnread?: boolean): Promise<string[]> {
  const writerOf = await writersShown(mails)
  return mails.map((mail, at) => mailRow(mail, `${at + 1}. `, writerOf(mail.from), said, allUnread))
}

/** Who, when and what about, with its beginning below. */
function mailRow(mail: Mail, place: string, who: string, said: string, allUnread: boolean = false): string {
  const { subject, isUnread, attachments, snippet, body } = mail
  const says = understandSays(said)
  // Entries that don't apply stay false and drop out in `filter(Boolean)`, so no separator is left
  // over.
  const about = [
    literal(who) || says('mail.someone'),
    whenOf(mail, said),
    isUnread && !allUnread && says('mail.unread'),
    attachments.length > 0 && says('mail.files', { count: attachments.length }),
  ]
  const start = literal(shortenTitle(oneLine(snippet || body), 140))
  const title = literal(cut(subject, 120)) || says('mail.noSubject')
  const head = `${place}**${title}** — ${about.filter(Boolean).join(' · ')}`
  return start ? `${head}\n   ${start}` : head
}

const whenOf = ({ at }: Mail, said: string) => whenWord(at, Date.now(), userZone(), localeOf(said))

const longestShown = 6000

/** With what it quotes, as it was written. */
export const wholeText = ({ subject, body, snippet }: Mail): string =>
  cut(body.trim() || snippet || subject, longestShown)

/** The whole mail to be read, without what it quotes. */
export function mailText(mail: Mail, said: string): string {
  const { subject, attachments, snippet } = mail
  const says = understandSays(said)
  const about = [literal(mail.from), whenOf(mail, said)].filter(Boolean).join(' · ')
  const files = attachments.length > 0 && says('mail.attached', { names: attachments.map(literal) })
  const own = withoutQuotes(mail.body) || snippet
  // It's cut before escaping, so added backslashes don't count towards the 6000 characters.
  const shown = cut(own, longestShown).split('\n').map(asLine).join('\n')
  const head = [`**${literal(subject) || says('mail.noSubject')}**`, about, files].filter(Boolean).join('\n')
  return `${head}\n\n${shown}${own.length > longestShown ? '…' : ''}`
}

/** What would begin a heading, a list or a rule stays as it was written. */
const asLine = (line: string) =>
  literal(line)
    .replace(/^([#+=-])/, '\\$1')
    .replace(/^(\d+)([.)])/, '$1\\$2')

/**
 * With the `m` flag, `^` and `$` hold per line: the phrase must fill a line of its own to count.
 */
const quoteBegins =
  /^(?:On .{5,200} wrote:|Am .{5,200} schrieb .{1,200}:|El .{5,200} escribió:|Le .{5,200} a écrit :|在.{3,200}写道：|-{2,} ?(?:Original Message|Ursprüngliche Nachricht|Mensaje original|Forwarded message) ?-{2,})$/m

function withoutQuotes(body: string): string {
  const start = body.search(quoteBegins)
  // A match at 0 cuts nothing, since no text of the sender's would remain; -1 means no match.
  const own = (start > 0 ? body.slice(0, start) : body).replace(/^>.*\n?/gm, '').trim()
  // A mail made of quotes alone is shown whole rather than empty.
  return own || body.trim()
}
