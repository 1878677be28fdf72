import { filesIn } from '#files/for-model'
import { sentencesOf } from '#rules/answers/deed-claims'
import { markedIn } from '#rules/wire/model-calls'
import type { Reading } from '#turn/others/of-own-words'

/** What stands in the files and pages that a model has before it, whether an answer has told of it or not. The sums of a table are the app's own. */
export const sentencesThere = ({ fileContext = '', toolContext = '', figures = '' }: Reading): string[] =>
  [...filesIn(fileContext), ...markedIn(toolContext.replace(figures, ''))].flatMap(({ text }) =>
    text.split('\n').flatMap(sentencesOf),
  )

/** A quick model sorts messages without the files that were sent before. */
export const isFileUnread = ({ chat, fileContext }: Reading): boolean =>
  fileContext === undefined && chat.fileTainted === true
