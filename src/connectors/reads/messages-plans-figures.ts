import type { Parameters } from '#connectors/ask-service'
import { inviterOf, unansweredFrom } from '#connectors/invitations'
import type { MailRef } from '#connectors/mail-wish'
import { userZone } from '#core/zone'
import { listOf, recordOf } from '#rules/record'
import { type Mail, mailsIn, nameOf, peopleIn } from '#rules/records/mails'
import type { Across, Telling } from '#rules/services'
import { oneLine, textOf } from '#rules/text'
import { dayText, instantIn, partsIn, wallTimeOf } from '#rules/time/calendar'
import { sitesNamed, vitalDataIn } from '#tools/guard/vital-data'

/** In milliseconds since 1970, without its end. */
export interface Span {
  from: number
  to: number
}

/** One thing that a service has told. */
export interface Entry {
  /** Nothing where the service shows no more than that something is there. */
  what: string
  who?: string
  at?: number
  /** It is due on that day, and at no hour. */
  isWholeDay?: boolean
  more?: string
  /** Who wants the user there, and has no answer yet. */
  invitedBy?: string
  /** Whose event or calendar it is, also once the user has agreed to come: they may change what it says. */
  heldBy?: string
  /** Who has called it so, and may have changed that since the user has agreed to come: somebody is to be called, paid or visited there. */
  calledBy?: string
  /** They have written it into a list that the user shares with them. */
  isTask?: true
  comments?: number
  /** Where it stands on the web. "Open the first one" is that page, and none that somebody has named in its title. */
  link?: string
  /** By which it can be read and answered. */
  mail?: MailRef
}

/** Asks the service, and gives what it has answered. A refusal is thrown. */
export type Ask = (op: string, params?: Parameters) => Promise<unknown>

export interface Source {
  /** Where several have one tile. */
  service?: string
  /** The operation by which the user allows it. */
  op: string
  read(ask: Ask, span: Span): Promise<Entry[]>
}

const mostAsked = 25

const dayIn = (at: number) => dayText(partsIn(at, userZone()))
const rowsIn = (result: unknown, name: string) => listOf(recordOf(result)[name]).map(recordOf)

function mailed({ subject, from, at, snippet, messageId }: Mail): Entry {
  const [sender] = peopleIn(from)
  return { what: subject, who: sender ? nameOf(sender) : from, at, more: snippet, mail: { messageId, from, subject } }
}

/** As calendars write it: a moment, what a clock on the wall shows, or a whole day. */
function timed(time: unknown): Pick<Entry, 'at' | 'isWholeDay'> {
  const { dateTime, date } = recordOf(time)
  const text = textOf(dateTime || date || time)
  if (/T.*(?:Z|[+-]\d\d:?\d\d)$/.test(text)) return { at: Date.parse(text) }
  const wall = wallTimeOf(text)
  return wall ? { at: instantIn(wall, userZone()), isWholeDay: !/^.{10}[T ]\d/.test(text) } : {}
}

const leadsToSomebody = (title: string): boolean => vitalDataIn(title).length + sitesNamed(title).length > 0

const meetings = (result: unknown): Entry[] =>
  rowsIn(result, 'items').map((event) => ({
    what: textOf(event.summary),
    ...timed(event.start),
    more: [recordOf(event.within).name, event.location].map(textOf).filter(Boolean).join(' · '),
    invitedBy: unansweredFrom(event),
    heldBy: inviterOf(event) || (recordOf(event.within).owner ? textOf(recordOf(event.within).name) : ''),
    calledBy: leadsToSomebody(textOf(event.summary)) ? inviterOf(event) : '',
  }))

/** What is to be done at some time is planned for no day. */
const due = (title: unknown, day: unknown): Entry[] => (day ? [{ what: oneLine(textOf(title)), ...timed(day) }] : [])

/** Tasks as services list them that have no more than a title and a day. */
const tasks = (result: unknown): Entry[] =>
  rowsIn(result, 'records').flatMap(({ fields, written_by }) => {
    const by = textOf(written_by)
    const entries = due(recordOf(fields).Title, recordOf(fields).Due)
    return by ? entries.map((one) => ({ ...one, heldBy: by, calledBy: by, isTask: true as const })) : entries
  })

const spanned = ({ from, to }: Span) => ({
  timeMin: new Date(from).toISOString(),
  timeMax: new Date(to).toISOString(),
})

/** What was said in a talk, without what the user has said there. */
const talks = (result: unknown): Entry[] =>
  rowsIn(result, 'data').flatMap(({ messages }) =>
    listOf(messages).map((one) => {
      const { from, text, at } = recordOf(one)
      return { what: textOf(text), who: textOf(from), ...timed(at) }
    }),
  )

const figures = (result: unknown): Entry[] =>
  rowsIn(result, 'data').map(({ title, summary }) => ({ what: textOf(title), more: textOf(summary) }))

type Sources = { readonly [Kind in Across]: Readonly<Record<Telling<Kind>, Source>> }

/** A new service that has something of the kind is a row here, by its tile. */
export const sources: Sources = {
  messages: {
    gmail: {
      op: 'searchMessages',
      async read(ask, { from, to }) {
        // Newsletters and the like are written to nobody.
        const q = `in:inbox category:primary after:${from / 1000} before:${to / 1000}`
        const mails = mailsIn(recordOf(await ask('searchMessages', { q, per_page: mostAsked })).messages)
        return mails.map(mailed)
      },
    },
    outlook: {
      service: 'outlook-mail',
      op: 'searchMessages',
      async read(ask) {
        return mailsIn(recordOf(await ask('searchMessages', { per_page: mostAsked })).messages).map((mail) => {
          // These are read and answered on Outlook's own screen.
          const { mail: _, ...entry } = mailed(mail)
          return entry
        })
      },
    },
    facebook: { op: 'listMessages', read: async (ask) => talks(await ask('listMessages')) },
    instagram: { op: 'listConversations', read: async (ask) => talks(await ask('listConversations')) },
    github: {
      op: 'searchIssues',
      async read(ask, { from, to }) {
        const q = `involves:@me updated:${new Date(from).toISOString()}..${new Date(to).toISOString()}`
        const search = async (more = '') =>
          rowsIn(await ask('searchIssues', { q: `${q}${more}`, per_page: mostAsked }), 'items')
        const found = await search().catch(async (error) => {
          if (recordOf(recordOf(error).answer).error !== 'invalid_request') throw error
          // Some tokens may search for one of the two at a time only.
          return (await Promise.all([search(' is:issue'), search(' is:pull-request')])).flat()
        })
        return found.map(({ title, updated_at, html_url, comments }) => {
          const [, place = '', number = ''] = /github\.com\/([^/]+\/[^/]+)\/\w+\/(\d+)/.exec(textOf(html_url)) ?? []
          const count = Number(comments) || 0
          return {
            what: textOf(title),
            who: `${place} #${number}`,
            ...(place && { link: textOf(html_url) }),
            ...timed(updated_at),
            ...(count > 0 && { comments: count }),
          }
        })
      },
    },
  },
  plans: {
    gcal: { op: 'listEvents', read: async (ask, span) => meetings(await ask('listEvents', spanned(span))) },
    outlook: {
      service: 'outlook-calendar',
      op: 'listEvents',
      read: async (ask, span) => meetings(await ask('listEvents', spanned(span))),
    },
    calendly: {
      op: 'listEvents',
      async read(ask, span) {
        const { timeMin: from, timeMax: to } = spanned(span)
        return meetings(await ask('listEvents', { from, to, limit: mostAsked }))
      },
    },
    zoom: {
      op: 'listMeetings',
      read: async (ask) =>
        rowsIn(await ask('listMeetings'), 'data').map(({ title, start_time }) => ({
          what: textOf(title),
          ...timed(start_time),
        })),
    },
    gtasks: {
      op: 'listTasks',
      read: async (ask) =>
        rowsIn(await ask('listTasks'), 'items')
          .filter(({ status }) => status !== 'completed')
          .flatMap((task) => due(task.title, task.due)),
    },
    todoist: {
      op: 'listTasks',
      async read(ask, { from, to }) {
        const filter = `due after: ${dayIn(from - 1)} & due before: ${dayIn(to)}`
        return tasks(await ask('listTasks', { filter, limit: mostAsked }))
      },
    },
    asana: { op: 'listTasks', read: async (ask) => tasks(await ask('listTasks', { limit: 100 })) },
    linear: { op: 'listMyIssues', read: async (ask) => tasks(await ask('listMyIssues', { limit: 100 })) },
    hootsuite: {
      op: 'listMessages',
      async read(ask, span) {
        const { timeMin: from, timeMax: to } = spanned(span)
        const posts = rowsIn(await ask('listMessages', { from, to, limit: mostAsked }), 'data')
        return posts.map(({ title, scheduledSendTime }) => ({
          what: `Post: ${textOf(title)}`,
          ...timed(scheduledSendTime),
        }))
      },
    },
  },
  figures: {
    instagram: { op: 'getAccountInsights', read: async (ask) => figures(await ask('getAccountInsights')) },
    facebook: {
      op: 'pageBestPosts',
      async read(ask) {
        const [page] = rowsIn(await ask('listPages', { limit: 1 }), 'data')
        return page ? figures(await ask('pageBestPosts', { pageId: page.id })) : []
      },
    },
    threads: { op: 'getInsights', read: async (ask) => figures(await ask('getInsights')) },
  },
}
