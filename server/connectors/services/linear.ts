/*
 * Turns the operations on issues, teams, projects and comments into GraphQL questions to Linear.
 * They all go through ask, which posts the question, gives back its data and throws a Refused
 * where the answer holds errors. Issues are asked for with one shared set of fields, and then
 * shaped either as rows of a list by issue or as a single short record by brief. Names that people
 * use, such as a team's key or a state's name, are first looked up, since the mutations take ids.
 */
import type { linear as leg } from '#connectors/operations/linear'
import { recordOf } from '#rules/record'
import { type Api, at, Refused, type Service } from '../service'
import { asRecords, atMost, filled, personIn, rowsOf } from '../values'

/**
 * Put into each question that returns issues. The functions issue, brief and writerOf read these
 * fields, so one taken out here goes missing there without an error.
 */
const ofIssue =
  'identifier title dueDate url updatedAt state { name } assignee { name } creator { name email isMe } externalUserCreator { name email }'

export const linear: Service<typeof leg> = {
  base: 'https://api.linear.app',
  // A key of one's own stands there by itself, unlike the token of a sign-in.
  headers: ({ key }) => ({ Authorization: key.startsWith('lin_api_') ? key : `Bearer ${key}` }),
  probe: (api) => ask(api, '{ viewer { id } }'),
  ops: {
    listIssues: (api, { team, state, limit }) =>
      issues(api, limit, {
        ...(team ? { team: { key: { eqIgnoreCase: team } } } : {}),
        state: state ? { name: { eqIgnoreCase: state } } : stillOpen,
      }),
    listMyIssues: (api, { limit }) => issues(api, limit, { assignee: { isMe: { eq: true } }, state: stillOpen }),
    async searchIssues(api, { query, limit }) {
      // No filter on the state goes along, so a search also finds issues that are completed or
      // canceled.
      const wanted = `query($term: String!, $first: Int) { searchIssues(term: $term, first: $first) { nodes { ${ofIssue} } } }`
      const { searchIssues } = await ask(api, wanted, { term: query, first: atMost(limit) })
      return asRecords(recordOf(searchIssues).nodes, issue, writerOf)
    },
    async getIssue(api, { issueId }) {
      const wanted = `query($id: String!) { issue(id: $id) { ${ofIssue} description comments { nodes { body user { name email isMe } externalUser { name email } } } } }`
      const found = recordOf((await ask(api, wanted, { id: issueId })).issue)
      const comments = rowsOf(recordOf(found.comments).nodes).map(({ body, user, externalUser }) => {
        // A comment has either a user of the workspace or somebody from outside, and the name and
        // address are read from whichever is there.
        const person = recordOf(user ?? externalUser)
        // For the user's own comment written_by is blank, though the name still stands before the
        // text.
        return filled({ written_by: person.isMe ? '' : personIn(person), text: `${person.name}: ${body}` })
      })
      // The comments come last, and their key is left out when there are none.
      return {
        ...brief(found),
        ...filled({ description: found.description, written_by: writerOf(found) }),
        ...(comments.length > 0 && { comments }),
      }
    },
    async listTeams(api) {
      const { teams } = await ask(api, '{ teams { nodes { key name } } }')
      return asRecords(recordOf(teams).nodes, ({ name, key }) => ({ Name: name, ID: key }))
    },
    async listProjects(api, { limit }) {
      const wanted = 'query($first: Int) { projects(first: $first) { nodes { id name targetDate url updatedAt } } }'
      const { projects } = await ask(api, wanted, { first: atMost(limit) })
      return asRecords(recordOf(projects).nodes, ({ name, targetDate, id, url }) => ({
        Name: name,
        Due: targetDate,
        ID: id,
        Link: url,
      }))
    },
    async createIssue(api, { team, title, description, due }) {
      const { teams } = await ask(
        api,
        'query($key: String!) { teams(filter: { key: { eqIgnoreCase: $key } }) { nodes { id } } }',
        { key: team },
      )
      // The mutation needs the team's id, while the caller gives its key in any case: "eng" finds
      // ENG. An unknown key ends here, before anything is created.
      const [found] = rowsOf(recordOf(teams).nodes)
      if (!found) throw new Refused('not_found', { detail: `There is no team ${team}` })
      const input = filled({ teamId: found.id, title, description, dueDate: due })
      const wanted = `mutation($input: IssueCreateInput!) { issueCreate(input: $input) { issue { ${ofIssue} } } }`
      return brief(recordOf((await ask(api, wanted, { input })).issueCreate).issue)
    },
    async updateIssue(api, { issueId, title, description, state, due }) {
      // The lookup costs a question of its own, so it is made just when a state is given.
      const stateId = state && (await stateOf(api, issueId, state))
      const input = filled({ title, description, stateId, dueDate: due })
      const wanted = `mutation($id: String!, $input: IssueUpdateInput!) { issueUpdate(id: $id, input: $input) { issue { ${ofIssue} } } }`
      return brief(recordOf((await ask(api, wanted, { id: issueId, input })).issueUpdate).issue)
    },
    async addComment(api, { issueId, text }) {
      // The comment is attached to the id that Linear answers with, not to the text the caller
      // passed.
      const { issue: found } = await ask(api, 'query($id: String!) { issue(id: $id) { id } }', { id: issueId })
      const wanted = 'mutation($input: CommentCreateInput!) { commentCreate(input: $input) { comment { body url } } }'
      const { commentCreate } = await ask(api, wanted, { input: { issueId: recordOf(found).id, body: text } })
      const { body, url } = recordOf(recordOf(commentCreate).comment)
      return { text: body, url }
    },
  },
}

/**
 * Goes by the type of a state and not its name, which each team can choose. It is declared below
 * its users, which works because they read it when an operation runs, not while the module loads.
 */
const stillOpen = { type: { nin: ['completed', 'canceled'] } }

/** Also what has failed comes as an answer. */
async function ask(api: Api, query: string, variables: object = {}): Promise<Record<string, unknown>> {
  // The catch covers a request that failed as a whole; errors that come within an answer are
  // handled below.
  const { data, errors } = recordOf(await api.post(at`/graphql`, { query, variables }).catch(whySo))
  const [first] = rowsOf(errors)
  // Any error discards the data, even where Linear answered a part of the question.
  if (!first) return recordOf(data)
  // The first text is the one to show, the second the one that refusal classifies by. They are
  // kept apart because a message made for people may lack the words it looks for.
  throw refusal(String(recordOf(first.extensions).userPresentableMessage ?? first.message ?? ''), String(first.message))
}

/** The status alone doesn't tell a key that doesn't work from a question that makes no sense. */
function whySo(error: unknown): never {
  // Just an invalid_request that brings a detail is classified anew by its words. Whatever else
  // went wrong is thrown on unchanged.
  const detail = error instanceof Refused && error.code === 'invalid_request' && error.details.detail
  throw detail ? refusal(detail) : error
}

function refusal(detail: string, message = detail): Refused {
  // Tested first, so a message about authentication is a token problem even if it also says "not
  // found". Otherwise "Entity not found" gives not_found, and the rest becomes invalid_request
  // with its detail.
  if (/authenticat/i.test(message)) return new Refused('token_invalid')
  return new Refused(/not found/i.test(message) ? 'not_found' : 'invalid_request', { detail })
}

/**
 * Shared by both listings, which differ in their filter alone. The order is by last change, so a
 * limit cuts off the issues that have been quiet longest.
 */
async function issues(api: Api, limit: unknown, filter: object): Promise<object> {
  const wanted = `query($first: Int, $filter: IssueFilter) { issues(first: $first, filter: $filter, orderBy: updatedAt) { nodes { ${ofIssue} } } }`
  const { issues: found } = await ask(api, wanted, { first: atMost(limit), filter })
  return asRecords(recordOf(found).nodes, issue, writerOf)
}

/**
 * States belong to a team, so the choice is read from the team of this very issue. Case and outer
 * spaces don't matter: " in progress " finds "In Progress".
 */
async function stateOf(api: Api, id: unknown, name: unknown): Promise<unknown> {
  const wanted = 'query($id: String!) { issue(id: $id) { team { states { nodes { id name } } } } }'
  const { issue: found } = await ask(api, wanted, { id })
  const states = rowsOf(recordOf(recordOf(recordOf(found).team).states).nodes)
  const meant = states.find((state) => String(state.name).toLowerCase() === String(name).trim().toLowerCase())
  const names = states.map((state) => state.name).join(', ')
  // Names the states there are, so that the caller can ask again with one of them.
  if (!meant) throw new Refused('invalid_request', { missing: `state: one of ${names}` })
  return meant.id
}

function issue({ identifier, title, state, dueDate, url }: Record<string, unknown>): Record<string, unknown> {
  return { Title: title, State: recordOf(state).name, ID: identifier, Due: dueDate, Link: url }
}

/** Nobody where the user has written it themselves. Whoever writes to a team from outside has no account there, and what a program has brought, anybody may have written. */
function writerOf({ creator, externalUserCreator }: Record<string, unknown>): string {
  const person = recordOf(creator ?? externalUserCreator)
  // An undefined creator means that the question didn't ask for it, and nobody is named. A null
  // one was asked for and isn't there: if personIn finds no outside person either, the writer is
  // given as "Linear".
  return person.isMe || creator === undefined ? '' : personIn(person) || 'Linear'
}

function brief(value: unknown): Record<string, unknown> {
  const { identifier, title, state, dueDate, assignee, url } = recordOf(value)
  // State and assignee are both objects of which the name alone is kept.
  const [status, who] = [state, assignee].map((one) => recordOf(one).name)
  return filled({ title, id: identifier, status, due: dueDate, assignee: who, url })
}
