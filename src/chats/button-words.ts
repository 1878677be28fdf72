import type { Chat, Message } from '#core/records'
import { soon } from '#core/soon'
import { tongueBefore } from '#rules/language/languages'

/** What stands on the cards and buttons of an answer: they speak its language. */
export interface ButtonWords {
  download: string
  tryIt: string
  files: string
  lookAt: string
  /** Pressing it says it. */
  tryAgain: string
  creating: string
  /** Below a file, what becomes of it. */
  asPdf: string
  pdfOfText: string
  madeAgain: string
  elsewhere: string
  comesBack: string
  gone: string
  madeOn: (date: string) => string
  notCreated: string
  kinds: { word: string; slides: string; sheet: string; pdf: string; zip: string; file: string }
  output: string
  noOutput: string
  runIt: string
  dontRun: string
  saidYes: string
  wasNotRun: string
  running: string
  inBackground: string
  stop: string
  answer: string
  send: string
}

const english: ButtonWords = {
  download: 'Download',
  tryIt: 'Try it',
  files: 'Look at the files',
  lookAt: 'Look at it',
  tryAgain: 'Try again',
  creating: 'Creating file…',
  asPdf: 'Save as PDF',
  pdfOfText: 'Saved as a PDF from the text in this file',
  madeAgain: 'Made again from its text',
  elsewhere: 'Not on this device — ask me to recreate it',
  comesBack: 'Saved — restoring the download…',
  gone: 'No longer available — ask me to recreate it',
  madeOn: (date) => `Made ${date} — files from a chat are kept only in that session. Ask me to recreate it.`,
  notCreated: 'Could not create this file',
  kinds: {
    word: 'Word document',
    slides: 'PowerPoint presentation',
    sheet: 'Excel workbook',
    pdf: 'PDF document',
    zip: 'ZIP archive',
    file: 'File',
  },
  output: 'Terminal output',
  noOutput: '(no output)',
  runIt: 'Run it',
  dontRun: 'Don’t run it',
  saidYes: 'You said yes.',
  wasNotRun: 'It was not run.',
  running: 'Running…',
  inBackground: 'It went on running in the background.',
  stop: 'Stop',
  answer: 'Answer the program',
  send: 'Send',
}

const elsewhere = soon(() => import('#chats/button-words.soon'))

/** In the language that the user wrote before this message: a later one in another language doesn't change it. */
export function buttonWordsOf(message: Message, chat: Pick<Chat, 'messages'> | undefined): ButtonWords {
  return elsewhere.now?.words[(chat && tongueBefore(message, chat.messages)) ?? ''] ?? english
}
