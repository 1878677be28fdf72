/**
 * Maps Google services and their operations to the scopes that let them run. Apart from forms, the
 * lists come from the shared `read` and `write` pairs below, so an edit to one pair reaches every
 * operation that refers to it. Forms spell out a list for each operation: `listForms` asks for
 * Drive scopes, since the Forms API has no call that lists forms.
 */
type Scopes = readonly string[]

/**
 * `gmail.modify` stands in both lists because it covers reading too: with it alone
 * `searchMessages` and `send` both pass, with `gmail.readonly` only the first does.
 */
const mail = { read: ['gmail.readonly', 'gmail.modify'], write: ['gmail.modify'] }
/**
 * A grant of just `calendar.events.readonly` matches `read` but nothing in `write`, so it is
 * enough for `listEvents` and not for `deleteEvent`.
 */
const calendar = {
  read: ['calendar.events.readonly', 'calendar.readonly', 'calendar.events', 'calendar'],
  write: ['calendar.events', 'calendar'],
}
/**
 * `drive.file` reaches only files that were made or opened with the app, yet it satisfies both
 * lists, so a match doesn't mean that the whole Drive can be seen.
 */
const files = { read: ['drive.readonly', 'drive.file', 'drive'], write: ['drive.file', 'drive'] }
/**
 * From here on the pairs share one pattern: the full scope counts for reading and writing, the
 * `.readonly` one for reading alone.
 */
const tasks = { read: ['tasks.readonly', 'tasks'], write: ['tasks'] }
const documents = { read: ['documents.readonly', 'documents'], write: ['documents'] }
const spreadsheets = { read: ['spreadsheets.readonly', 'spreadsheets'], write: ['spreadsheets'] }
const presentations = { read: ['presentations.readonly', 'presentations'], write: ['presentations'] }

/**
 * What Google has to have granted for an operation: any one of these, without the beginning that all its scopes share.
 * A grant can become narrower after it was made, so each operation is looked at by itself. The server goes by this.
 */
export const googleScopes: Readonly<Record<string, Readonly<Record<string, Scopes>>>> = {
  gmail: {
    searchMessages: mail.read,
    listThreads: mail.read,
    getThread: mail.read,
    send: mail.write,
  },
  gcal: {
    listCalendars: calendar.read,
    listEvents: calendar.read,
    listInstances: calendar.read,
    getEvent: calendar.read,
    createEvent: calendar.write,
    updateEvent: calendar.write,
    deleteEvent: calendar.write,
    clearCalendar: calendar.write,
  },
  gdrive: {
    searchFiles: files.read,
    listFiles: files.read,
    getFile: files.read,
    downloadFile: files.read,
    uploadFile: files.write,
    replaceFile: files.write,
  },
  gtasks: {
    listTaskLists: tasks.read,
    listTasks: tasks.read,
    createTask: tasks.write,
    updateTask: tasks.write,
    moveTask: tasks.write,
    deleteTask: tasks.write,
    clearCompleted: tasks.write,
  },
  gforms: {
    listForms: ['drive.metadata.readonly', 'drive.readonly', 'drive'],
    getForm: ['forms.body.readonly', 'forms.body'],
    listResponses: ['forms.responses.readonly'],
  },
  gdocs: {
    getDoc: documents.read,
    createDoc: documents.write,
    createDocFromUpload: documents.write,
    appendText: documents.write,
    insertText: documents.write,
    replaceText: documents.write,
    reviseDoc: documents.write,
  },
  gsheets: {
    getSheet: spreadsheets.read,
    getValues: spreadsheets.read,
    createSheet: spreadsheets.write,
    addSheet: spreadsheets.write,
    appendValues: spreadsheets.write,
    updateValues: spreadsheets.write,
    styleSheet: spreadsheets.write,
  },
  gslides: {
    getDeck: presentations.read,
    createDeck: presentations.write,
    createDeckFromUpload: presentations.write,
    updateDeck: presentations.write,
  },
}
