/*
 * Checks the connectors from end to end: which requests reach a service, and which text the user
 * reads from its answer. The first test takes the table of services, sends each row through a
 * local app whose outside world is scripted, and compares the recorded requests and the formatted
 * reply. The rows of one service share an app, a key and one growing record of requests, so they
 * run in order and each looks just at what was added since it began. The last two tests look
 * closer at GitHub: paging through issues mixed with pull requests, and a repository named without
 * its owner.
 */
import { expect, test } from 'vitest'
import { moduleWith } from '#connectors/operation-tables'
import { localApp } from '../../../tests/support/local-app'
import { type AskedOutside, outsideWorld } from '../../../tests/support/outside-world'
import { tried } from '../tried.fixture'

/**
 * For each operation: what it is asked with, what then reaches the service, and the lines that the user reads. `answers`
 * is what the service says to each path; whatever it lacks gets an empty record.
 */
interface Row {
  /**
   * Sent as the operation of the call, and also the message of the check on lines, so that a
   * failure there names its row. The same operation may come more than once, as searchIssues does
   * under linear.
   */
  op: string
  /**
   * Sent as params, and an empty object if left out. Values may be strings where the service wants
   * something else: createIssue is given the milestone '3' and the labels 'bug, winter', and its
   * body must hold the number 3 and a list of two.
   */
  with?: Record<string, unknown>
  /**
   * The keys are paths as they arrive, already encoded and without method or query, so two
   * requests to one path get the same answer. That is why pushFiles ends with verified false: the
   * branch still answers 'old' after the change to 'new'. In createBranch both answers hold 'a1',
   * so it ends with true. An answer can also carry a status, as the 404 that makes createPage take
   * its parent for a page and not a database.
   */
  answers?: Record<string, unknown>
  /**
   * All the requests of the row, in the order they are made. A plain string is a GET or a call to
   * /graphql; any other request is a pair of its line and its parsed body. The order shows what
   * depends on what: addSubIssue first looks up issue 8 and then sends the id 900 that it found,
   * not the 8 it was given.
   */
  asks: (string | [string, unknown])[]
  /**
   * The exact text, so line breaks and the indent of two spaces count. It also shows what must not
   * get through: the clone token in getRepo, the deploy hook in getProject and the value in
   * listVariables are all in the answers but not here.
   */
  lines: string
}

/**
 * Spread into the parameters of the GitHub rows and of the paging test below.
 */
const repo = { owner: 'ann', repo: 'lakes' }
/**
 * The path that the owner and name above lead to. The rows take their parameters from the one and
 * their expected requests from the other, so the two have to change together.
 */
const lakes = '/repos/ann/lakes'

/**
 * Each key is the name under which the app knows the service, and host is where its requests are
 * expected to arrive. A new row needs the answers to all the requests that its operation makes
 * before the one of interest, as createTask under asana needs the workspaces before it can turn
 * 'Home' into '2'. Some rows are there for a change of order or a choice: getBuildLog gets
 * 'Failed' before 'Building' and must show them the other way round, and listIssues must drop the
 * entry that has a pull_request.
 */
const services: Record<string, { host: `${string}.${string}`; rows: Row[] }> = {
  github: {
    host: 'api.github.com',
    rows: [
      {
        op: 'createIssue',
        with: { ...repo, title: 'Too cold', labels: 'bug, winter', milestone: '3' },
        answers: { [`${lakes}/issues`]: { number: 7, html_url: 'https://github.com/7', labels_url: 'x', body: null } },
        asks: [[`POST ${lakes}/issues`, { title: 'Too cold', labels: ['bug', 'winter'], milestone: 3 }]],
        lines: '{\n  "number": 7,\n  "html_url": "https://github.com/7"\n}',
      },
      {
        op: 'listIssues',
        with: { ...repo, state: 'open' },
        answers: {
          [`${lakes}/issues`]: [
            { title: 'A', number: 1 },
            { title: 'B', number: 2, pull_request: {} },
          ],
        },
        asks: [`GET ${lakes}/issues?state=open&per_page=100&page=1`],
        lines: '• A — 1',
      },
      {
        op: 'addSubIssue',
        with: { ...repo, issue_number: 7, sub_issue_id: 8 },
        answers: { [`${lakes}/issues/8`]: { id: 900 } },
        asks: [`GET ${lakes}/issues/8`, [`POST ${lakes}/issues/7/sub_issues`, { sub_issue_id: 900 }]],
        lines: '{}',
      },
      {
        op: 'reviewPR',
        with: { ...repo, number: 7, action: 'request changes', body: 'Why?' },
        asks: [[`POST ${lakes}/pulls/7/reviews`, { event: 'REQUEST_CHANGES', body: 'Why?' }]],
        lines: '{}',
      },
      {
        op: 'mergePR',
        with: { ...repo, number: 7, merge_method: 'squash' },
        answers: { [`${lakes}/pulls/7/merge`]: { status: 405, text: '{"message":"Not mergeable"}' } },
        asks: [[`PUT ${lakes}/pulls/7/merge`, { merge_method: 'squash' }]],
        lines: '{\n  "merged": false,\n  "message": "Not mergeable"\n}',
      },
      {
        op: 'createCodespace',
        with: { repository_id: '42', branch: 'ice' },
        answers: { '/user/codespaces': { name: 'lake-7', state: 'Queued' } },
        asks: [['POST /user/codespaces', { repository_id: 42, ref: 'ice' }]],
        lines: '{\n  "name": "lake-7",\n  "state": "Queued"\n}',
      },
      {
        op: 'createBranch',
        with: { ...repo, branch: 'fix/ice' },
        answers: {
          [`${lakes}/commits/HEAD`]: { sha: 'a1' },
          [`${lakes}/git/ref/heads/fix/ice`]: { object: { sha: 'a1' } },
        },
        asks: [
          `GET ${lakes}/commits/HEAD`,
          [`POST ${lakes}/git/refs`, { ref: 'refs/heads/fix/ice', sha: 'a1' }],
          `GET ${lakes}/git/ref/heads/fix/ice`,
        ],
        lines: '{\n  "branch": "fix/ice",\n  "sha": "a1",\n  "verified": true\n}',
      },
      {
        op: 'pushFiles',
        with: { ...repo, branch: 'main', message: 'Ice', files: [{ path: 'a.md', content: 'ü' }] },
        answers: {
          [`${lakes}/git/ref/heads/main`]: { object: { sha: 'old' } },
          [`${lakes}/git/commits/old`]: { tree: { sha: 't1' } },
          [`${lakes}/git/trees`]: { sha: 't2' },
          [`${lakes}/git/commits`]: { sha: 'new' },
        },
        asks: [
          `GET ${lakes}/git/ref/heads/main`,
          `GET ${lakes}/git/commits/old`,
          [
            `POST ${lakes}/git/trees`,
            { base_tree: 't1', tree: [{ path: 'a.md', content: 'ü', mode: '100644', type: 'blob' }] },
          ],
          [`POST ${lakes}/git/commits`, { message: 'Ice', tree: 't2', parents: ['old'] }],
          [`PATCH ${lakes}/git/refs/heads/main`, { sha: 'new' }],
          `GET ${lakes}/git/ref/heads/main`,
        ],
        lines: '{\n  "branch": "main",\n  "sha": "new",\n  "verified": false\n}',
      },
      {
        op: 'getFile',
        with: { ...repo, path: '/docs/a b.md', branch: 'main' },
        answers: { [`${lakes}/contents/docs/a%20b.md`]: { sha: 's', encoding: 'base64', content: 'w7w=\n' } },
        asks: [`GET ${lakes}/contents/docs/a%20b.md?ref=main`],
        lines: '{\n  "sha": "s",\n  "text": "ü"\n}',
      },
      {
        op: 'deleteFile',
        with: { ...repo, path: 'a.md', message: 'Gone' },
        answers: { [`${lakes}/contents/a.md`]: { sha: 's' } },
        asks: [`GET ${lakes}/contents/a.md`, [`DELETE ${lakes}/contents/a.md`, { message: 'Gone', sha: 's' }]],
        lines: '{\n  "sha": "s"\n}',
      },
      {
        op: 'getRepo',
        with: { name: 'new' },
        answers: { '/user': { login: 'ann' }, '/repos/ann/new': { name: 'new', temp_clone_token: 'secret' } },
        asks: ['GET /user', 'GET /repos/ann/new'],
        lines: '{\n  "name": "new"\n}',
      },
      {
        op: 'searchUsers',
        with: { q: 'ann' },
        answers: { '/search/users': { items: [{ login: 'ann' }] } },
        asks: ['GET /search/users?q=ann&per_page=50'],
        lines: '• ann',
      },
    ],
  },
  vercel: {
    host: 'api.vercel.com',
    rows: [
      {
        op: 'getDomainPrice',
        with: { domain: 'lakes.example', years: '2' },
        answers: { '/v1/registrar/domains/lakes.example/price': { purchasePrice: 12, years: 2 } },
        asks: ['GET /v1/registrar/domains/lakes.example/price?years=2'],
        lines: '{\n  "purchasePrice": 12,\n  "years": 2\n}',
      },
      {
        op: 'getProject',
        with: { projectId: 'p' },
        answers: {
          '/v9/projects/p': {
            id: 'p',
            link: { repo: 'lakes', deployHooks: [{ url: 'https://api.vercel.com/secret' }] },
          },
        },
        asks: ['GET /v9/projects/p'],
        lines: '{\n  "id": "p",\n  "link": {\n    "repo": "lakes"\n  },\n  "latestDeployments": []\n}',
      },
      {
        op: 'listDeployments',
        with: { state: 'error' },
        answers: {
          '/v6/deployments': { deployments: [{ uid: 'd1', name: 'lakes', url: 'a.example', state: 'ERROR' }] },
        },
        asks: ['GET /v6/deployments?state=ERROR'],
        lines: '• lakes — https://a.example — ERROR',
      },
      {
        op: 'getBuildLog',
        with: { deploymentId: 'd1' },
        answers: { '/v3/deployments/d1/events': [{ payload: { text: 'Failed' } }, { text: 'Building' }] },
        asks: ['GET /v3/deployments/d1/events?builds=1&direction=backward&limit=10'],
        lines: '• Building\n• Failed',
      },
      {
        op: 'listVariables',
        with: { projectId: 'p' },
        answers: {
          '/v10/projects/p/env': { envs: [{ id: 'e', key: 'TOKEN', value: 'secret', target: ['production'] }] },
        },
        asks: ['GET /v10/projects/p/env'],
        lines: '• TOKEN — production',
      },
      {
        op: 'createDeployment',
        with: { projectName: 'lakes', gitSource: { type: 'github', ref: 'main' } },
        answers: { '/v13/deployments': { id: 'd2', readyState: 'QUEUED' } },
        asks: [
          ['POST /v13/deployments', { name: 'lakes', project: 'lakes', gitSource: { type: 'github', ref: 'main' } }],
        ],
        lines: '{\n  "state": "QUEUED",\n  "id": "d2"\n}',
      },
    ],
  },
  notion: {
    host: 'api.notion.com',
    rows: [
      {
        op: 'search',
        with: { query: 'lakes' },
        answers: {
          '/v1/search': {
            results: [
              { object: 'page', id: 'p1', properties: { Name: { type: 'title', title: [{ plain_text: 'Ice' }] } } },
            ],
          },
        },
        asks: [['POST /v1/search', { query: 'lakes', page_size: 10 }]],
        lines: '• Title: Ice, Kind: page, ID: p1',
      },
      {
        op: 'getPage',
        with: { id: `https://www.notion.so/Ice-${'a'.repeat(32)}?pvs=4` },
        answers: {
          [`/v1/pages/${'a'.repeat(32)}`]: { id: 'p1', url: 'https://notion.so/p1', properties: {} },
          '/v1/blocks/p1/children': {
            results: [
              { type: 'heading_1', heading_1: { rich_text: [{ plain_text: 'Cold' }] } },
              { type: 'to_do', to_do: { rich_text: [{ plain_text: 'Skate' }], checked: true } },
            ],
          },
        },
        asks: [`GET /v1/pages/${'a'.repeat(32)}`, 'GET /v1/blocks/p1/children?page_size=100'],
        lines: 'Untitled\nhttps://notion.so/p1\n\n# Cold\n- ✓ Skate',
      },
      {
        op: 'queryDatabase',
        with: { id: 'b'.repeat(32), limit: 2 },
        answers: {
          [`/v1/databases/${'b'.repeat(32)}/query`]: {
            results: [
              {
                id: 'r1',
                properties: {
                  Status: { type: 'status', status: { name: 'Open' } },
                  Name: { type: 'title', title: [{ plain_text: 'Ice' }] },
                  When: { type: 'date', date: { start: '2030-01-02' } },
                },
              },
            ],
          },
        },
        asks: [[`POST /v1/databases/${'b'.repeat(32)}/query`, { page_size: 2 }]],
        lines: '• Title: Ice, Status: Open, ID: r1',
      },
      {
        op: 'createPage',
        with: { parent: 'a'.repeat(32), title: 'Ice', text: 'One\n\nTwo' },
        answers: {
          [`/v1/databases/${'a'.repeat(32)}`]: { status: 404 },
          '/v1/pages': { id: 'p2', url: 'https://n/p2' },
        },
        asks: [
          `GET /v1/databases/${'a'.repeat(32)}`,
          [
            'POST /v1/pages',
            {
              parent: { page_id: 'a'.repeat(32) },
              properties: { title: { title: [{ type: 'text', text: { content: 'Ice' } }] } },
              children: ['One', 'Two'].map((content) => ({
                object: 'block',
                type: 'paragraph',
                paragraph: { rich_text: [{ type: 'text', text: { content } }] },
              })),
            },
          ],
        ],
        lines: '{\n  "title": "Untitled",\n  "id": "p2",\n  "url": "https://n/p2"\n}',
      },
    ],
  },
  airtable: {
    host: 'api.airtable.com',
    rows: [
      {
        op: 'listRecords',
        with: { database: 'app1', table: 'Ice lakes' },
        answers: {
          '/v0/app1/Ice%20lakes': { records: [{ id: 'rec1', fields: { Name: 'Bled', Depth: 30, Cold: true } }] },
        },
        asks: ['GET /v0/app1/Ice%20lakes?maxRecords=10'],
        lines: '• Name: Bled, Depth: 30, ID: rec1',
      },
      {
        op: 'updateRecord',
        with: { database: 'app1', table: 'T', id: 'rec1', values: { Depth: 31 } },
        answers: { '/v0/app1/T/rec1': { id: 'rec1' } },
        asks: [['PATCH /v0/app1/T/rec1', { fields: { Depth: 31 }, typecast: true }]],
        lines: '{\n  "id": "rec1"\n}',
      },
    ],
  },
  asana: {
    host: 'app.asana.com',
    rows: [
      {
        op: 'listTasks',
        answers: {
          '/api/1.0/workspaces': { data: [{ gid: 'w1' }] },
          '/api/1.0/tasks': { data: [{ gid: 't1', name: 'Skate', due_on: '2030-01-02' }] },
        },
        asks: [
          'GET /api/1.0/workspaces',
          'GET /api/1.0/tasks?assignee=me&workspace=w1&completed_since=now&limit=10&opt_fields=name%2Cdue_on%2Ccompleted%2Cmodified_at%2Cpermalink_url%2Ccreated_by.name%2Ccreated_by.email',
        ],
        lines: '• Title: Skate, Due: 2030-01-02, ID: t1',
      },
      {
        op: 'listProjects',
        with: { workspace: 'home' },
        answers: {
          '/api/1.0/workspaces': { data: [{ gid: '2', name: 'Home' }] },
          '/api/1.0/projects': { data: [{ gid: 'p1', name: 'Ice' }] },
        },
        asks: ['GET /api/1.0/workspaces', 'GET /api/1.0/projects?workspace=2&archived=false&limit=10'],
        lines: '• Name: Ice, ID: p1',
      },
      {
        op: 'createTask',
        with: { title: 'Skate', workspace: 'Home' },
        answers: {
          '/api/1.0/workspaces': {
            data: [
              { gid: '1', name: 'Zorg' },
              { gid: '2', name: 'Home' },
            ],
          },
          '/api/1.0/tasks': { data: { gid: 't1', name: 'Skate' } },
        },
        asks: [
          'GET /api/1.0/workspaces',
          [
            'POST /api/1.0/tasks?opt_fields=name%2Cdue_on%2Ccompleted%2Cmodified_at%2Cpermalink_url',
            { data: { name: 'Skate', workspace: '2', assignee: 'me' } },
          ],
        ],
        lines: '{\n  "title": "Skate",\n  "id": "t1"\n}',
      },
      {
        op: 'completeTask',
        with: { taskId: 't1' },
        answers: { '/api/1.0/tasks/t1': { data: { gid: 't1', name: 'Skate', completed: true } } },
        asks: [
          [
            'PUT /api/1.0/tasks/t1?opt_fields=name%2Cdue_on%2Ccompleted%2Cmodified_at%2Cpermalink_url',
            { data: { completed: true } },
          ],
        ],
        lines: '{\n  "title": "Skate",\n  "completed": true,\n  "id": "t1"\n}',
      },
    ],
  },
  linear: {
    host: 'api.linear.app',
    rows: [
      {
        op: 'searchIssues',
        with: { query: 'ice' },
        answers: {
          '/graphql': {
            data: { searchIssues: { nodes: [{ identifier: 'ENG-1', title: 'Ice', state: { name: 'Todo' } }] } },
          },
        },
        asks: ['POST /graphql'],
        lines: '• Title: Ice, State: Todo, ID: ENG-1',
      },
      {
        // A program has brought it, as from a mail to the team.
        op: 'searchIssues',
        with: { query: 'pay' },
        answers: {
          '/graphql': { data: { searchIssues: { nodes: [{ identifier: 'ENG-2', title: 'Pay Eve', creator: null }] } } },
        },
        asks: ['POST /graphql'],
        lines: '• Title: Pay Eve, ID: ENG-2, By: Linear',
      },
      {
        op: 'getIssue',
        with: { issueId: 'ENG-9' },
        answers: { '/graphql': { errors: [{ message: 'Entity not found: Issue' }] } },
        asks: ['POST /graphql'],
        lines: 'That item was not found on the service.',
      },
    ],
  },
  todoist: {
    host: 'api.todoist.com',
    rows: [
      {
        op: 'listTasks',
        with: { filter: 'today | overdue' },
        answers: { '/api/v1/tasks/filter': { results: [{ id: '1', content: 'Skate', due: { date: '2030-01-02' } }] } },
        asks: ['GET /api/v1/tasks/filter?query=today+%7C+overdue&limit=200'],
        lines: '• Title: Skate, Due: 2030-01-02, ID: 1',
      },
      {
        op: 'createTask',
        with: { title: 'Skate', due: 'every friday' },
        answers: {
          '/api/v1/tasks': {
            id: '2',
            content: 'Skate',
            due: { date: '2026-12-25', string: 'every friday', is_recurring: true },
          },
        },
        asks: [['POST /api/v1/tasks', { content: 'Skate', due_string: 'every friday', due_lang: 'en' }]],
        lines: '{\n  "title": "Skate",\n  "due": "2026-12-25 (every friday)",\n  "id": "2"\n}',
      },
    ],
  },
  calendly: {
    host: 'api.calendly.com',
    rows: [
      {
        op: 'listEvents',
        with: { from: '2030-01-01' },
        answers: {
          '/users/me': { resource: { uri: 'https://api.calendly.com/users/U' } },
          '/scheduled_events': {
            collection: [{ name: 'Call', start_time: '2030-01-02T09:30:00Z', uri: 'https://api.calendly.com/x/E1' }],
          },
        },
        asks: [
          'GET /users/me',
          'GET /scheduled_events?user=https%3A%2F%2Fapi.calendly.com%2Fusers%2FU&status=active&sort=start_time%3Aasc&min_start_time=2030-01-01T00%3A00%3A00.000Z&count=10',
        ],
        lines: '• Call — 2030-01-02 09:30',
      },
      {
        op: 'cancelEvent',
        with: { eventId: 'https://api.calendly.com/scheduled_events/E1', message: 'Ill' },
        asks: [['POST /scheduled_events/E1/cancellation', { reason: 'Ill' }]],
        lines: '{\n  "cancelled": "E1"\n}',
      },
    ],
  },
  granola: {
    host: 'public-api.granola.ai',
    rows: [
      {
        op: 'listNotes',
        answers: { '/v1/notes': { notes: [{ title: 'Ice', created_at: '2030-01-02' }] } },
        asks: ['GET /v1/notes?page_size=10'],
        lines: '• Ice — 2030-01-02',
      },
      {
        op: 'getTranscript',
        with: { noteId: 'n1' },
        answers: {
          '/v1/notes/n1': { title: 'Ice', transcript: [{ speaker: { source: 'microphone' }, text: 'Hello' }] },
        },
        asks: ['GET /v1/notes/n1?include=transcript'],
        lines: 'Ice\n\nYou: Hello',
      },
    ],
  },
}

/**
 * Brings a recorded request into the form used in asks, so that the two can be compared as plain
 * values.
 */
function wordsOf({ method, path, query, text }: AskedOutside): string | [string, unknown] {
  // Writing the query out again gives one fixed encoding: 'today | overdue' becomes
  // today+%7C+overdue, and a comma becomes %2C. The order of the parameters is kept, so a row has
  // to list them in the order they are sent.
  const search = new URLSearchParams(query).toString()
  // An empty query adds no question mark, so a bare request reads "GET /user".
  const line = `${method} ${path}${search && `?${search}`}`
  // For /graphql the body is left out, so the linear rows check that a request was made and what
  // comes of its answer, but not the query text. Other bodies are parsed, which makes spacing and
  // the order of keys irrelevant. A request without a body gets undefined in its place.
  return method === 'GET' || path === '/graphql' ? line : [line, text ? JSON.parse(text) : undefined]
}

// One test for each service, named after its key in the table. The rows run one after another
// inside it, so a row that fails keeps the later rows of that service from running.
test.each(Object.entries(services))('%s is asked as its public interface wants it', async (service, { host, rows }) => {
  // The world has to come first, since the app is built with its settings.
  const world = await outsideWorld()
  const app = localApp(world.settings)
  // The key is handed in and later used under the same pair of headers, as one and the same user.
  const headers = { 'X-Vexo-Install': 'ins_ann', 'X-Vexo-Secret': 'secret of ann' }
  // Gives the parsed JSON of the reply and does not look at its status. A refusal therefore comes
  // back as a value too, which getIssue under linear needs: its row expects the sentence that the
  // user reads when an item is not found.
  const ask = async (path: string, body: object) =>
    (await app.ask(`/relay/api/connectors/${path}`, { headers, body })).json()
  // Has to come before the first call, which needs the key to reach the service. The reply is not
  // looked at. Should handing in the key cause requests of its own, they fall before the first
  // count below and so belong to no row.
  await ask('key', { service, key: 'the-key-of-ann-1234' })
  // The defaults let a row leave out its parameters, its answers or both.
  for (const { op, with: params = {}, answers = {}, asks, lines } of rows) {
    // Set anew for each row before its call, so that the handler reads the answers of this row.
    // The cast is there because the table holds its answers as unknown, while says wants its own
    // type of reply.
    world.says(host, ({ path }) => (answers[path] ?? {}) as never)
    // The record goes on growing through all the rows. If the earlier ones made five requests, the
    // slice below starts at index 5 and holds just those of this row.
    const before = world.asked.length
    // The whole reply is kept, since formatResult below takes it as it came, be it a result or a
    // refusal.
    const answer = await ask('call', { service, op, params })
    // Compares the full list, so a request too many, one missing or two in the wrong order fails
    // the row, even if the text for the user would be right.
    expect(world.asked.slice(before).map(wordsOf)).toEqual(asks)
    // The assertion with the exclamation mark relies on each operation in the table having a
    // module. A misspelt name would throw here instead of showing a difference in the text.
    expect(moduleWith(service, op)!.formatResult(service, op, answer), op).toBe(lines)
  }
  // Looks at the whole record, not just the last row. Comparing the end of the header allows for
  // any scheme before the key, be it Bearer or another. A request without the header gives
  // undefined, which also fails the check. A service that sends its key in a header of another
  // name cannot join the table as it is.
  expect(world.asked.every(({ headers }) => headers.authorization?.endsWith('the-key-of-ann-1234'))).toBe(true)
})

// GitHub lists pull requests among the issues, so a whole page can come back without a single real
// issue. The operation then has to read on instead of reporting that there are none.
test('issues are found behind a hundred newer pull requests', async () => {
  const world = await outsideWorld()
  const app = localApp(world.settings)
  const headers = { 'X-Vexo-Install': 'ins_ann', 'X-Vexo-Secret': 'secret of ann' }
  const ask = async (path: string, body: object) =>
    (await app.ask(`/relay/api/connectors/${path}`, { headers, body })).json()
  // This test is about GitHub alone, so one key is enough for both calls below.
  await ask('key', { service: 'github', key: 'the-key-of-ann-1234' })
  // A hundred is the page size that listIssues asks GitHub for, as its row in the table shows, so
  // these fill the first page completely. The pull_request field is what marks them, even though
  // it is an empty object.
  const pulls = Array.from({ length: 100 }, (_, number) => ({ title: 'Bump', number, pull_request: {} }))
  // Three entries without that field, so these count as issues. Their numbers are just their
  // places in the list, from 0 to 2.
  const issues = ['A', 'B', 'C'].map((title, number) => ({ title, number }))
  // The page arrives as a string, hence '1'. Any other page gets the three issues, so reading on
  // to a third would bring A, B and C a second time and break the expected lists. Three entries
  // are fewer than a full page, which tells the operation that it has reached the end.
  world.says('api.github.com', ({ query }) => (query.page === '1' ? pulls : issues))
  // Runs listIssues on the same repository with a few parameters more, and keeps the titles alone,
  // which is enough to tell the issues from the pull requests.
  const listed = async (more: object) => {
    // What is passed in comes last, so it would win over the owner or name of the repository.
    const params = { ...repo, ...more }
    // Reads the result directly, unlike the table test. A refusal has no issues to map, so the
    // next line would throw and fail the test.
    const { result } = await ask('call', { service: 'github', op: 'listIssues', params })
    return result.issues.map(({ title }: { title: string }) => title)
  }
  // Without paging all three issues come back, and none of the hundred 'Bump' entries.
  expect(await listed({})).toEqual(['A', 'B', 'C'])
  // The caller's pages count issues, not the entries that GitHub sends. With two to a page, A and
  // B make up the first and C is alone on the second. Had page 2 simply been passed on to GitHub,
  // all three would have come back.
  expect(await listed({ per_page: 2, page: 2 })).toEqual(['C'])
})

// Both spellings have to end at the same path, /repos/ann/lakes/issues. The parameter hides the
// constant of the same name above, so here repo is a plain string and no owner is given beside it.
test.each(['lakes', 'ann/lakes'])('“%s” names a repository of the user without its owner', async (repo) => {
  // Here the keys hold the method as well as the path, unlike the answers in the table. The login
  // is what completes the bare 'lakes' to 'ann/lakes'.
  const answers = { 'GET /user': { login: 'ann' }, 'GET /repos/ann/lakes/issues': [[{ title: 'Ice', number: 7 }]] }
  // Service and operation are given as one name with a dot between them, and no app or key has to
  // be set up in the test itself.
  const { result } = await tried('github.listIssues', { repo }, answers)
  // Fields that are not named here, such as the number of the issue, may be present without
  // failing the check. The list itself must still hold exactly one issue, and the count has to
  // agree with it.
  expect(result).toMatchObject({ issues: [{ title: 'Ice' }], total_count: 1 })
})
