/*
 * Lists Google Forms and puts a form or its answers into plain text. Listing and looking up by
 * name go to Drive, while questions and responses come from the Forms API. questionsIn flattens a
 * form into single questions, whose ids are the keys by which answersTo finds what was given in
 * each response. summary then counts or quotes those answers.
 */
import type { gforms as leg } from '#connectors/operations/gforms'
import { listOf, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { driveHost, googleKind, idIn } from '../drive'
import { allPages } from '../google'
import { asSignedIn, idNamed } from '../named'
import { type Api, at, type Parameters, type Path, type Service } from '../service'
import { answerIn } from '../values'

/** Only Drive knows which forms there are. */
async function forms(api: Api) {
  const query = {
    q: `mimeType = '${googleKind('form')}' and trashed = false`,
    fields: 'files(id,name,ownedByMe)',
    orderBy: 'modifiedTime desc',
    pageSize: 100,
  }
  // The request names its own base, because the service's base leads to Forms. One page of 100 is
  // read, latest changed first; an older form can be reached by its id but not by its name.
  const answer = await api.send(at`/files`, { base: `https://${driveHost}/drive/v3`, query })
  return listOf(recordOf(answerIn(answer)).files).map(recordOf)
}

async function formAt(api: Api, { id }: Parameters): Promise<Path> {
  const named = async () => ({ items: (await forms(api)).map((form) => ({ ...form, title: form.name })) })
  return at`/forms/${await idNamed(idIn(id), /^[\w-]{25,}$/, named)}`
}

interface Question {
  id: string
  title: string
  choices: string[]
}

/** Some items hold several questions, as the rows of a table. */
function questionsIn(form: Record<string, unknown>): Question[] {
  return listOf(form.items).flatMap((item) => {
    const { title, questionItem, questionGroupItem } = recordOf(item)
    // A plain item holds one question, a grid one for each row. Headings, pictures and page breaks
    // hold none, so they have no questionId and fall away below.
    const rows = [recordOf(questionItem).question, ...listOf(recordOf(questionGroupItem).questions)]
    return rows.map(recordOf).flatMap(({ questionId, choiceQuestion, rowQuestion }) => {
      // A grid row is told with its item, as in "Rate us — Food"; a plain question has its title
      // alone.
      const about = [title, recordOf(rowQuestion).title].map(textOf).filter(Boolean).join(' — ')
      const choices = listOf(recordOf(choiceQuestion).options).map((option) => textOf(recordOf(option).value))
      return questionId ? [{ id: textOf(questionId), title: about, choices: choices.filter(Boolean) }] : []
    })
  })
}

/**
 * Respondents see the title; documentTitle is the name in Drive and serves when there is no title.
 */
const titleOf = ({ info }: Record<string, unknown>) =>
  textOf(recordOf(info).title) || textOf(recordOf(info).documentTitle)

export const gforms: Service<typeof leg> = {
  base: 'https://forms.googleapis.com/v1',
  hosts: [driveHost],
  headers: asSignedIn,
  ops: {
    listForms: async (api) => ({ files: await forms(api) }),
    async getForm(api, asked) {
      const form = recordOf(await api.get(await formAt(api, asked)))
      // Here at is the position, counted from 0, and hides the path tag. A line reads "1. Colour
      // (red, blue)".
      const lines = questionsIn(form).map(
        ({ title, choices }, at) => `${at + 1}. ${title}${choices.length > 0 ? ` (${choices.join(', ')})` : ''}`,
      )
      return [titleOf(form), textOf(recordOf(form.info).description), lines.join('\n'), textOf(form.responderUri)]
        .filter(Boolean)
        .join('\n\n')
    },
    async listResponses(api, asked) {
      const path = await formAt(api, asked)
      const form = recordOf(await api.get(path))
      const { responses } = await allPages(api, `${path}/responses` as Path, { pageSize: 1000 }, 'responses')
      // The order matters further on: summary quotes from the front, so the latest answers are the
      // ones shown.
      const all = listOf(responses).map(recordOf).sort(latestFirst)
      // A question with checkboxes can get several answers from one person, so its counts may add
      // up to more than the number of responses in the heading.
      const told = questionsIn(form).map(({ id, title }) => `${title}\n${summary(all.flatMap(answersTo(id)))}`)
      return [`${titleOf(form)}: ${all.length} ${all.length === 1 ? 'answer' : 'answers'}`, ...told].join('\n\n')
    },
  },
}

type Response = Record<string, unknown>

/**
 * Google's UTC timestamps run from year to second, so comparing them as text puts them in order of
 * time.
 */
const latestFirst = (one: Response, other: Response) =>
  textOf(other.lastSubmittedTime).localeCompare(textOf(one.lastSubmittedTime))

const answersTo = (id: string) => (response: Response) => {
  const { textAnswers, fileUploadAnswers } = recordOf(recordOf(response.answers)[id])
  // An uploaded file is told by its name, since it has no value.
  const given = [...listOf(recordOf(textAnswers).answers), ...listOf(recordOf(fileUploadAnswers).answers)]
  return given.map((one) => textOf(recordOf(one).value ?? recordOf(one).fileName)).filter(Boolean)
}

const mostCounted = 12
const mostQuoted = 10

/** What many have said alike is counted. */
function summary(answers: readonly string[]): string {
  if (answers.length === 0) return '(no answers)'
  const counts = new Map<string, number>()
  for (const answer of answers) counts.set(answer, (counts.get(answer) ?? 0) + 1)
  // Counting needs at least one repeat and no more than 12 different answers. Yes, no, yes gives
  // "2 × yes" and "1 × no"; three different names are quoted instead.
  if (counts.size < answers.length && counts.size <= mostCounted) {
    // Answers given equally often keep the order in which they first appeared.
    const often = [...counts].sort(([, one], [, other]) => other - one)
    return often.map(([answer, times]) => `${times} × ${cut(answer, 100)}`).join('\n')
  }
  // Of 14 answers ten are quoted, followed by "… and 4 more". With ten or fewer the last entry is
  // false and is filtered out.
  const more = answers.length - mostQuoted
  return [...answers.slice(0, mostQuoted).map((answer) => `- ${cut(answer, 200)}`), more > 0 && `… and ${more} more`]
    .filter(Boolean)
    .join('\n')
}
