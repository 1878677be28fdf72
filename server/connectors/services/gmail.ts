/*
 * Searches, reads, counts, sends and unsubscribes from mail through the Gmail API. Lists and
 * searches first fetch matches and then each thread or message by itself; mailOf flattens what
 * comes back into one Mail shape, and asText renders that for reading. Search texts that come from
 * the caller go through queryOf, which decides whether drafts may turn up. Sending checks
 * recipient and sender before anything is posted.
 */
import type { gmail as leg } from '#connectors/operations/gmail'
import { listOf, recordOf } from '#rules/record'
import type { Mail as MailRead } from '#rules/records/mails'
import { cut, oneLine, textOf } from '#rules/text'
import { clockText } from '#rules/time/calendar'
import { guardedFetch } from '../../outside/guarded'
import { type Attached, addressesIn, asMessage, attachedTo, bodyOf, headerOf, senderIn, textOfHtml } from '../mail'
import { asSignedIn } from '../named'
import { type Api, at, type Parameters, Refused, type Service } from '../service'
import { asRecords, atMost } from '../values'

/** A mail that was found, with all that it takes to show and to answer it. */
export interface Mail extends Omit<MailRead, 'account' | 'attachments'> {
  attachments: Attached[]
  /** A machine has sent it by itself: an answer to it would go round for ever. */
  isAutomatic: boolean
  /** What its body holds, and nobody may see in the mail. */
  unseen?: string
  /** By the user: anybody can write in their name. */
  isSent: boolean
}

const longestBody = 20_000
/**
 * Bounds the hidden pieces together, not one by one, since they are joined before the cut.
 */
const longestUnseen = 2000

export const gmail: Service<typeof leg> = {
  base: 'https://gmail.googleapis.com/gmail/v1/users/me',
  headers: asSignedIn,
  ops: {
    searchMessages: searchMail,
    async listThreads(api, asked) {
      const { threads } = recordOf(
        await api.get(at`/threads`, { q: queryOf(asked), maxResults: atMost(asked.per_page, 10, 25) }),
      )
      // mailOf finds no other headers in these answers, so a further column needs its header added
      // here first.
      const metadataHeaders = ['Subject', 'From']
      const whole = listOf(threads).map((thread) =>
        api.get(at`/threads/${recordOf(thread).id}`, { format: 'metadata', metadataHeaders }),
      )
      return asRecords(await Promise.all(whole), ({ id, messages }) => {
        // Gmail gives the messages of a thread oldest first: the subject comes from the mail that
        // opened it, the sender from the latest one.
        const mails = listOf(messages).map(mailOf)
        return { Subject: mails[0]?.subject, From: mails.at(-1)?.from, ID: id }
      })
    },
    /** As a text to be read, with the latest mail first. */
    async getThread(api, { id, hidesDrafts }) {
      // Twelve to twenty hex digits count as a thread id. Anything else, such as "invoice march",
      // is searched for, and the first hit is opened.
      const thread = /^[\da-f]{12,20}$/i.test(textOf(id)) ? id : await firstThread(api, { q: id, hidesDrafts })
      const { messages } = recordOf(await api.get(at`/threads/${thread}`, { format: 'full' }))
      // The exclusion in a search only picks threads; a thread fetched whole still carries its
      // drafts, so they have to be dropped here as well.
      const isShown = (message: unknown) => !(hidesDrafts && listOf(recordOf(message).labelIds).includes('DRAFT'))
      return listOf(messages)
        .filter(isShown)
        .map(mailOf)
        .reverse()
        .map((mail) => asText(mail, api.zone))
        .join('\n\n———\n\n')
    },
    async countUnread(api) {
      const query = { q: 'is:unread in:inbox category:primary', maxResults: 500 }
      let count = 0
      // The first request has no token yet, hence the check for page 0. Twenty pages of 500 end
      // the count at 10,000, however many more there are.
      for (let pageToken: unknown, pages = 0; pages < 20 && (pageToken || pages === 0); pages += 1) {
        const page = recordOf(
          await api.get(at`/messages`, { ...query, pageToken, fields: 'messages/id,nextPageToken' }),
        )
        count += listOf(page.messages).length
        pageToken = page.nextPageToken
      }
      return { count }
    },
    send: (api, draft) => sendMail(api, draft),
    /** As newsletters let mail programs do it: with one request, and without asking who somebody is. */
    async unsubscribe(api, { id }) {
      const metadataHeaders = ['List-Unsubscribe', 'List-Unsubscribe-Post']
      const { payload } = recordOf(await api.get(at`/messages/${id}`, { format: 'metadata', metadataHeaders }))
      const ways = [...headerOf(payload, 'List-Unsubscribe').matchAll(/<([^<>]+)>/g)].map(([, way]) => way!.trim())
      const page = ways.find((way) => /^https:\/\//i.test(way))
      // The POST goes out only where the sender declares one-click. Trouble or a status outside
      // 200 to 299 falls through to the page, which the user can confirm by hand.
      if (page && /One-Click/i.test(headerOf(payload, 'List-Unsubscribe-Post'))) {
        const headers = { 'Content-Type': 'application/x-www-form-urlencoded' }
        const answer = await guardedFetch(page, { method: 'POST', headers, body: 'List-Unsubscribe=One-Click' })
        if (answer.trouble === null && answer.status >= 200 && answer.status < 300)
          return 'You will get no more mail of this kind.'
      }
      if (page) return `This sender wants it confirmed on a page: ${page}`
      const mailto = ways.find((way) => /^mailto:/i.test(way))
      if (!mailto) throw new Refused('not_found')
      // No mail is sent from here: the refusal hands over the bare address, without the seven
      // characters of "mailto:" and without a query such as "?subject=stop".
      throw new Refused('unsubscribe_mailto', { address: mailto.slice(7).replace(/\?.*/, '') })
    },
  },
}

/** The latest mails that match, with their texts, and how many there are. Drafts only where they are asked for. */
async function searchMail(api: Api, asked: Parameters) {
  // Asks for ids alone, up to 500 in one request. If a further page is left, total_count is only a
  // lower bound and incomplete_results is true.
  const query = { q: queryOf(asked), maxResults: 500, fields: 'messages/id,nextPageToken' }
  const { messages, nextPageToken } = recordOf(await api.get(at`/messages`, query))
  const found = listOf(messages)
  const whole = found
    .slice(0, atMost(asked.per_page, 10, 25))
    .map((message) => api.get(at`/messages/${recordOf(message).id}`, { format: 'full' }))
  return {
    messages: (await Promise.all(whole)).map(mailOf),
    total_count: found.length,
    incomplete_results: Boolean(nextPageToken),
  }
}

/** An answer also names the thread; Gmail puts it there when its subject fits as well. */
export async function sendMail(api: Api, draft: Parameters): Promise<{ id: string; threadId: string }> {
  if (addressesIn(draft.to).length === 0) throw new Refused('invalid_request', { missing: 'to' })
  const raw = Buffer.from(asMessage({ ...draft, from: draft.from ? await alias(api, draft.from) : '' }))
  // An empty thread id spreads to nothing below, so a new mail is posted without that key.
  const threadId = textOf(draft.threadId)
  const sent = recordOf(
    await api.post(at`/messages/send`, { raw: raw.toString('base64url'), ...(threadId && { threadId }) }),
  )
  return { id: textOf(sent.id), threadId: textOf(sent.threadId) }
}

/** Gmail quietly takes another sender when this one isn't the user's. */
async function alias(api: Api, from: unknown): Promise<string> {
  const [wanted] = addressesIn(from)
  const { sendAs } = recordOf(await api.get(at`/settings/sendAs`))
  const own = listOf(sendAs)
    .map(recordOf)
    .find(({ sendAsEmail }) => textOf(sendAsEmail).toLowerCase() === wanted?.address.toLowerCase())
  // A sender without a readable address leaves wanted undefined, which matches no alias and so
  // ends here too.
  if (!own) throw new Refused('unknown_alias')
  const name = wanted?.name || textOf(own.displayName)
  // Quotes and backslashes are escaped, or a name could end its quoted string early: Ann "Lee"
  // becomes "Ann \"Lee\"".
  return name ? `"${name.replace(/["\\]/g, '\\$&')}" <${own.sendAsEmail}>` : textOf(own.sendAsEmail)
}

/** "in:drafts" asks for them as well, but for where the user never wants them found. */
function queryOf({ q, includeDrafts, hidesDrafts }: Parameters): string {
  const text = textOf(q).trim() || 'in:inbox'
  // The brackets make the exclusion hold for the whole of a search such as "a OR b". This comes
  // first, so neither includeDrafts nor "in:drafts" can undo it.
  if (hidesDrafts) return `(${text}) -in:drafts`
  return includeDrafts === true || /\b(?:in|is):drafts?\b/i.test(text) ? text : `${text} -in:drafts`
}

async function firstThread(api: Api, asked: Parameters): Promise<unknown> {
  const { threads } = recordOf(await api.get(at`/threads`, { q: queryOf(asked), maxResults: 1 }))
  const [first] = listOf(threads)
  if (!first) throw new Refused('not_found')
  return recordOf(first).id
}

function mailOf(message: unknown): Mail {
  const { id, threadId, payload, snippet, internalDate, labelIds } = recordOf(message)
  const said = (name: string) => headerOf(payload, name)
  const unseen: string[] = []
  // bodyOf also fills the unseen array, so it has to run before that array is read below.
  const body = cut(bodyOf(payload, unseen), longestBody)
  return {
    id: textOf(id),
    threadId: textOf(threadId),
    subject: said('Subject'),
    from: senderIn(said('From')),
    to: said('To'),
    cc: said('Cc'),
    replyTo: said('Reply-To'),
    date: said('Date'),
    at: Number(internalDate) || 0,
    isUnread: listOf(labelIds).includes('UNREAD'),
    isSent: listOf(labelIds).includes('SENT'),
    snippet: oneLine(textOfHtml(textOf(snippet))),
    body,
    ...(unseen.length > 0 && { unseen: cut(unseen.join(' … '), longestUnseen) }),
    attachments: attachedTo(payload),
    messageId: said('Message-ID'),
    references: said('References'),
    isAutomatic:
      /^auto-/i.test(said('Auto-Submitted')) ||
      /bulk|junk|list/i.test(said('Precedence')) ||
      ['List-Id', 'List-Unsubscribe', 'X-Autoreply', 'X-Auto-Response-Suppress'].some((name) => said(name) !== ''),
  }
}

function asText({ subject, from, to, date, at, body, snippet, attachments }: Mail, zone?: string): string {
  // Rounded up: 1 byte shows as 1 KB, 1025 bytes as 2 KB.
  const files = attachments.map(({ name, size }) => `${name} (${Math.ceil(size / 1024)} KB)`)
  // Quoted lines go, as getThread prints the earlier mails themselves. A mail of nothing but
  // quotes falls back to its snippet.
  const own = body.replace(/^>.*\n?/gm, '').trim()
  // Without a time (mailOf gives 0 for none) or a zone, the Date header is shown as it was sent.
  // Empty and false entries are filtered out below.
  const lines = [
    subject,
    `From ${from} to ${to}, ${at && zone ? clockText(at, zone) : date}`,
    files.length > 0 && `Attached: ${files.join(', ')}`,
  ]
  return [lines.filter(Boolean).join('\n'), own || snippet].join('\n\n')
}
