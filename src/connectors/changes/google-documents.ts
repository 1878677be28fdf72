/*
 * Prepares, describes and proves writes to Google Docs, Slides, Sheets and Tasks. For the first
 * three, documents builds the shared part: find turns a link, id or name into values.id, and
 * target, place and linkTo build on that. Docs also work out where a text goes, and Sheets wrap
 * the shared prepare to settle the range and the rows. Tasks have a path of their own, which looks
 * up the task and its list. In each case prepare changes the write in place, and place and
 * recordIn later tell has-landed what to read again and which part of it to compare.
 */
import { holdsOthersWords } from '#chats/others-words'
import { timeAsked } from '#connectors/changes/clock-asked'
import type { Changes, Write } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { meantInDrive, ownerInDrive, tellsOwner } from '#connectors/changes/shared-thing-meant'
import { thingsNamed, whichOne } from '#connectors/changes/thing-meant'
import { letterToCol116 } from '#documents/office/cell-names'
import { isHarmless } from '#files/office/harmless-formula'
import { lettersOf } from '#files/office/letters'
import { largestOf } from '#rules/largest'
import { isRecord, listOf, recordOf } from '#rules/record'
import { inQuotes, safely, textOf } from '#rules/text'

/** Of a link to a document, or the id itself. A name is never taken for one. */
export function extractDocId126(text: unknown): string {
  const typed = textOf(text).trim()
  // A single word of ten or more letters passes this test too, for example "Einkaufsliste". find
  // allows for that by searching for it as a name when the read fails.
  if (/^[\w-]{10,}$/.test(typed)) return typed
  const [, inPath] = /\/(?:document|spreadsheets|presentation)\/d\/([\w-]+)/.exec(typed) ?? []
  const [, inQuery] = /[?&]id=([\w-]{10,})/.exec(typed) ?? []
  // An id in the path goes before one in the query. The empty string tells find that there was
  // neither, so the text has to be a name.
  return inPath ?? inQuery ?? ''
}

interface Run {
  content: string
  startIndex?: number
}

/** The pieces of text in a document, in their order. */
function runsIn(content: unknown): Run[] {
  // Walks the parts in order and then goes into a part's own content by calling itself. Elements
  // without text give an empty list, which flatMap drops.
  return listOf(content).flatMap((part) => {
    const { paragraph, content: inner } = recordOf(part)
    const runs = listOf(recordOf(paragraph).elements).flatMap((element) => {
      const { startIndex, textRun } = recordOf(element)
      const said = recordOf(textRun).content
      return typeof said === 'string' ? [{ content: said, ...(typeof startIndex === 'number' && { startIndex }) }] : []
    })
    return [...runs, ...runsIn(inner)]
  })
}

/**
 * Joined with nothing in between, because the runs of a Google document bring their own line
 * breaks.
 */
export const docText126 = (document: unknown): string =>
  runsIn(recordOf(recordOf(document).body).content)
    .map(({ content }) => content)
    .join('')

/** Where a text goes that is to stand behind these words, or before them. -1 when they aren't there. */
export function docIndexAfter126(document: unknown, words: string, isBefore = false): number {
  // indexOf finds an empty text at 0, so without this line no words at all would count as found at
  // the first run.
  if (!words) return -1
  for (const { content, startIndex } of runsIn(recordOf(recordOf(document).body).content)) {
    const at = content.indexOf(words)
    // Docs count places through the whole document, so the place within the run is added to the
    // run's start. If "Hello world" starts at 10, "world" lies at 16: before it is 16, behind it
    // 21. Words that are spread over two runs aren't found, since each run is searched by itself.
    if (at >= 0 && startIndex !== undefined) return startIndex + at + (isBefore ? 0 : words.length)
  }
  return -1
}

/** The tabs of a spreadsheet. */
export const sheetTitles126 = (spreadsheet: unknown): string[] =>
  listOf(recordOf(spreadsheet).sheets).flatMap((sheet) => textOf(recordOf(recordOf(sheet).properties).title) || [])

/**
 * What differs between the three: the word for the search in Drive, the op that reads one, and the
 * part of the address, which is plural for spreadsheets alone.
 */
const kinds = {
  gdocs: { mime: 'document', read: 'getDoc', path: 'document' },
  gsheets: { mime: 'spreadsheet', read: 'getSheet', path: 'spreadsheets' },
  gslides: { mime: 'presentation', read: 'getDeck', path: 'presentation' },
} as const
type Kind = keyof typeof kinds

/**
 * Keeps the title found for a write as long as that write is in use, without holding on to it
 * afterwards. find fills it and target reads it.
 */
const titles = new WeakMap<Write, string>()

/** What is meant stands in a link, in an id, or in the name of exactly one file. */
async function find(write: Write): Promise<string | null | undefined> {
  const { values, service, row } = write
  // A "match" proof marks the rows that create something, so there is nothing to find yet.
  if (row.proof.kind === 'match') return undefined
  const { mime, read } = kinds[service as Kind]
  const typed = textOf(values.id ?? values.document ?? values.name).trim()
  const id = extractDocId126(typed)
  if (!id && !typed) return undefined
  let meant = id ? { id, owner: undefined } : await meantInDrive(write, typed, mime)
  // A string is a sentence for the user, and null stops gsheets.prepare as well, which goes on
  // only with undefined. Both are handed on unchanged.
  if (!meant || typeof meant === 'string') return meant
  // This read shows that the file can be reached, and also brings the title and, for Docs, the
  // text that place needs.
  let { ok, result, error, detail } = await write.read(read, { id: meant.id })
  // "Einkaufsliste" looks like an id, too.
  if (!ok && id === typed && ['not_found', 'invalid_request'].includes(error ?? '')) {
    meant = await meantInDrive(write, typed, mime)
    if (!meant || typeof meant === 'string') return meant
    ;({ ok, result, error, detail } = await write.read(read, { id: meant.id }))
  }
  if (!ok) return failureIn(write.words, error, detail)
  values.id = meant.id
  // A search by name may have told the owner already; with an id from a link it has to be asked
  // for.
  values.belongsTo = meant.owner ?? (await ownerInDrive(write, meant.id))
  // Docs and Slides have the title at the top, spreadsheets in their properties.
  values.called = textOf(recordOf(result).title ?? recordOf(recordOf(result).properties).title)
  titles.set(write, textOf(values.called))
  if (service === 'gdocs') return place(write, result)
  return undefined
}

/** Text goes behind the words that are named, or to the end. */
function place(write: Write, document: unknown): string | undefined {
  const { values, op } = write
  // The text as it was before the write. The proof compares its length with the new text, so it
  // has to be kept before anything is sent.
  write.before = recordOf(document).text ?? docText126(document)
  if (op !== 'insertText' || values.index) return undefined
  const anchor = textOf(values.after ?? values.before)
  if (!anchor) {
    // The op and the row change together, or the proof and the closing sentence would belong to
    // another op than the one that is carried out.
    write.op = 'appendText'
    write.row = gdocs.rows.appendText!
    return undefined
  }
  // The words in "after" take precedence. Only when they are undefined is the place before the
  // anchor meant.
  const index = docIndexAfter126(document, anchor, values.after === undefined)
  if (index < 0) return `The document does not say "${anchor}", so I did not know where to put it.`
  values.index = index
  return undefined
}

/**
 * Each row adds its own op. Without one, prove would look only at the answer and never read the
 * new file.
 */
const created = { kind: 'match', field: 'title', value: 'title' } as const
const isNew = ({ row }: Write) => row.proof.kind === 'match'

function documents(service: Kind, rows: Changes['rows']): Changes {
  const { path } = kinds[service]
  // A new file has its id only in the answer, an existing one in the values that find has filled.
  const idOf = ({ values, answer }: Write) => textOf(answer.documentId ?? answer.presentationId ?? values.id)
  return {
    rows,
    prepare: find,
    target: (write) => (isNew(write) ? textOf(write.values.title) : titles.get(write) || textOf(write.values.id)),
    aside: tellsOwner,
    place: (write) => ({ id: idOf(write) }),
    linkTo: (write) => (idOf(write) ? `https://docs.google.com/${path}/d/${idOf(write)}/edit` : ''),
  }
}

const written = ({ target }: Write) => `Done — the text stands in ${inQuotes(target)}.`

export const gdocs: Changes = documents('gdocs', {
  insertText: {
    name: 'Add text',
    needs: ['id', 'text'],
    proof: { kind: 'text', op: 'getDoc', value: 'text' },
    done: written,
  },
  appendText: { name: 'Add text to the end', proof: { kind: 'text', op: 'getDoc', value: 'text' }, done: written },
  replaceText: {
    name: 'Replace text',
    proof: { kind: 'text', op: 'getDoc', value: 'replaceText', gone: 'text' },
    done: ({ target }) => `Done — the text is replaced in ${inQuotes(target)}.`,
  },
  createDoc: {
    name: 'Create a document',
    proof: { ...created, op: 'getDoc' },
    done: ({ values }) => `Done — document ${values.title} is created.`,
  },
})

export const gslides: Changes = documents('gslides', {
  createDeck: {
    name: 'Create a presentation',
    proof: { ...created, op: 'getDeck' },
    done: ({ values }) => `Done — presentation ${values.title} is created.`,
  },
})

const spreadsheets = documents('gsheets', {
  addSheet: {
    name: 'Add a tab',
    proof: { kind: 'contains', op: 'getSheet', field: 'sheet_titles', entry: 'title' },
    done: ({ values, target }) => `Done — the tab ${values.title} is in ${inQuotes(target)}.`,
  },
  appendValues: {
    name: 'Add rows to a sheet',
    proof: { kind: 'rows', op: 'getValues', at: 'end' },
    done: ({ values }) => `Done — added ${counted(values.values)} to ${values.range}.`,
  },
  updateValues: {
    name: 'Update sheet values',
    proof: { kind: 'rows', op: 'getValues', at: 'start' },
    warning: 'This replaces the values that stand there — the old ones are lost.',
    done: ({ values }) => `Done — updated ${values.range} (${counted(values.values)}).`,
  },
})

/**
 * Stands below the rows that use it, which works because they call it only when a done text is
 * made. One row gives "1 row", three give "3 rows".
 */
const counted = (rows: unknown) => `${listOf(rows).length} row${listOf(rows).length === 1 ? '' : 's'}`

/** A list of rows, of records, of single values, or the JSON of either. */
function rowsIn(values: unknown): string[][] {
  // Text that isn't valid JSON becomes a single cell, so a plain "Lunch" isn't lost.
  const given = typeof values === 'string' ? safely(() => JSON.parse(values) as unknown, [[values]]) : values
  const rows = isRecord(given) ? [given] : listOf(given)
  // "Lunch" and 12.50 are no column.
  const isRow = new Set(rows.map((cell) => typeof cell)).size > 1
  return (isRow ? [rows] : rows).map((row) =>
    (isRecord(row) ? Object.values(row) : Array.isArray(row) ? row : [row]).map(textOf),
  )
}

/** New rows go into the first tab, unless another is named. */
async function firstTab({ values, read }: Write): Promise<string | undefined> {
  // Needs values.id, so find has to come first. Without a tab the result is empty, and prepare
  // then asks for the range.
  const [title] = sheetTitles126((await read('getSheet', { id: values.id })).result)
  // Sheets want quotes around a tab name with blanks or signs, and an apostrophe inside it
  // doubled: Ben's becomes 'Ben''s'.
  return title && `'${title.replaceAll("'", "''")}'`
}

/** All rows from the first on, as new ones lie below those that were named: "A1:C3" is read as "A1:C". */
function downFrom(range: string, rows: readonly unknown[]): string {
  // Splits "Sheet1!A1:C3" into the tab with its "!", the first column, the first row and the last
  // column. A range of another form, such as the quoted tab from firstTab, is returned as it is.
  const [, tab = '', letters, row, last] = /^(.*!)?\$?([a-z]+)\$?(\d+)(?::\$?([a-z]+)\$?\d*)?$/i.exec(range) ?? []
  if (!letters) return range
  const widest = largestOf(rows.map((cells) => listOf(cells).length))
  // Without a last column the widest row decides. One is taken off because the first column counts
  // as part of the width.
  const end = last ?? lettersOf(letterToCol116(letters.toUpperCase()) + widest - 1)
  return `${tab}${letters}${row}:${end}`
}

export const gsheets: Changes = {
  ...spreadsheets,
  also: { addtab: { op: 'addSheet' } },
  async prepare(write) {
    const { values, op } = write
    // Comes first, since the tabs can be read only once the id is known.
    const unclear = await spreadsheets.prepare?.(write)
    if (unclear !== undefined || op === 'addSheet') return unclear
    // Only added rows get a range by default. An update replaces what is there, so its range has
    // to be named.
    if (op === 'appendValues') values.range ||= await firstTab(write)
    if (!values.range) return 'Which range should that go in? Give me the tab and cells — for example, Sheet1!A1:C3.'
    const rows = rowsIn(values.values)
    // A mail may have put in a formula that sends the sheet away.
    const asText = (cell: string) => (/^[=+]/.test(cell) && !isHarmless(cell) ? `'${cell}` : cell)
    // From here on values.values is a list of rows of text in either case. The check for empty
    // rows, the count in the done text, place and the proof all read this form, not what was first
    // given.
    values.values = holdsOthersWords(write.chat) ? rows.map((cells) => cells.map(asText)) : rows
    if (listOf(values.values).length === 0) return 'What rows should go in? Give me the values, one row per line.'
    return undefined
  },
  // The range that the service reports comes first, as it names exactly the new rows. Otherwise an
  // append is read openly downwards, and the proof compares the last rows; an update is read where
  // it was written.
  place: ({ op, values, answer }) => ({
    id: values.id,
    range:
      recordOf(answer.updates).updatedRange ??
      (op === 'appendValues' ? downFrom(textOf(values.range), listOf(values.values)) : values.range),
  }),
  // Adds the titles as a flat list for the proof of addSheet. The rest of the answer is kept,
  // because the proof of the other two ops needs its values.
  recordIn: (result) => ({ ...recordOf(result), sheet_titles: sheetTitles126(result) }),
}

const tasksIn = (result: unknown) =>
  listOf(recordOf(result).items).map((item) => {
    const { id, title, within } = recordOf(item)
    return { id: textOf(id), name: textOf(title), list: recordOf(within) }
  })

/** Nobody says on which of their lists a task stands. */
async function findTask({ values, words, read }: Write): Promise<string> {
  // Returns a sentence when the task can't be settled and an empty string when there is nothing to
  // say, which prepare takes as leave to go on.
  const name = textOf(values.taskId).trim()
  const { ok, result, error, detail } = await read('listTasks')
  if (!ok) return failureIn(words, error, detail)
  const [task, ...others] = name ? thingsNamed(tasksIn(result), name) : []
  // With several tasks of that name the user has to choose; taking the first could change or
  // delete the wrong one.
  if (others.length > 0) return whichOne(words, 'task', name, [task!, ...others])
  if (!task) return name ? words('write.none', { what: 'task', name }) : ''
  const { id, name: list } = task.list
  // The name is replaced by the task's id, and the id of its list is set with it, since place
  // needs the list to read it again. The name stays in called for the sentences.
  Object.assign(values, {
    taskId: task.id,
    called: task.name,
    listId: id,
    list: list ?? words.retell('card', 'Your task list'),
  })
  return ''
}

export const gtasks: Changes = {
  things: async (read, name) => thingsNamed(tasksIn((await read('listTasks')).result), name),
  also: {
    completetask: { op: 'updateTask', values: { status: 'completed' } },
    removetask: { op: 'deleteTask' },
  },
  rows: {
    createTask: {
      name: 'Add a task',
      proof: { kind: 'match', op: 'listTasks', field: 'title', value: 'title' },
      lookFor: { op: 'listTasks', field: 'title', value: 'title' },
      done: ({ values }) => `Done — ${inQuotes(textOf(values.title))} is on your list in Google Tasks.`,
    },
    deleteTask: {
      name: 'Delete a task',
      warning: 'This cannot be undone.',
      proof: { kind: 'gone', op: 'listTasks' },
      done: ({ values }) => `Done — the task ${inQuotes(textOf(values.called ?? values.taskId))} is deleted.`,
    },
    updateTask: {
      name: 'Change a task',
      proof: { kind: 'changed', op: 'listTasks', fields: ['title', 'notes', 'due', 'status'] },
      done: ({ values }) =>
        `Done — the task ${inQuotes(textOf(values.title ?? values.called ?? values.taskId))} is ${values.status === 'completed' ? 'completed' : 'changed'}.`,
    },
  },
  async prepare(write) {
    const { values } = write
    // A new task has nothing to look up, and a known list needs no search.
    const trouble = write.op === 'createTask' || values.listId ? '' : await findTask(write)
    if (trouble) return trouble
    values.listId ||= '@default'
    values.status ??= values.state
    // The state has been moved into status where that was missing. Removing it leaves one field
    // for both the service and the proof.
    delete values.state
    // Must match as a whole, so "not done" doesn't complete a task. Google Tasks knows "completed"
    // as the word for it.
    if (/^(?:completed?|done|closed|erledigt)$/i.test(textOf(values.status))) values.status = 'completed'
    // Keeps the first ten characters, which in "2027-01-01 15:00" are the date. If no time can be
    // made out the day is empty and the user is asked; without a due date it stays undefined and
    // nothing is asked.
    const day = values.due && (await timeAsked(write, 'due')).slice(0, 10)
    if (day === '') return `When is “${textOf(values.due)}”? Tell me its date, and I will go ahead.`
    values.due = day
    return undefined
  },
  target: ({ values, words }) =>
    `${textOf(values.list) || (values.listId === '@default' ? words.retell('card', 'Your task list') : values.listId)} — ${values.called ?? values.taskId ?? values.title}`,
  unsaid: ({ op }) => (op === 'createTask' ? ['title'] : ['listId', 'taskId']),
  place: ({ values }) => ({ listId: values.listId }),
  // A new task is found by the id in the answer, an existing one by its taskId. Undefined means
  // that it isn't on the list, which proves a deletion.
  recordIn: (result, { values, answer }) =>
    listOf(recordOf(result).items).find((task) => recordOf(task).id === (answer.id ?? values.taskId)),
}
