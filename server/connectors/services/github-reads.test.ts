/*
 * Runs reading operations against prepared GitHub answers and compares the text that formatResult
 * makes of the result. A row names the operation, its parameters, the answers by method and path,
 * and the expected lines. The same operation name first picks what tried runs and then the
 * formatter, so a row covers the path asked for as well as the wording.
 */
import { expect, test } from 'vitest'
import { moduleWith } from '#connectors/operation-tables'
import { type Answers, tried } from '../tried.fixture'

const repo = { owner: 'ann', repo: 'lakes' }
/**
 * Has to agree with repo above, since inRepo builds the path from those two names.
 */
const lakes = 'GET /repos/ann/lakes'

/** What GitHub answers, and the lines that people and models read of it. */
const rows: [op: string, params: object, answers: Answers, lines: string][] = [
  [
    'searchRepositories',
    { q: 'lakes' },
    {
      'GET /search/repositories': {
        total_count: 2,
        items: [
          { full_name: 'ann/lakes', name: 'lakes', description: 'Maps of lakes', stargazers_count: 120 },
          { full_name: 'ben/lakes', name: 'lakes', description: null, stargazers_count: 0 },
        ],
      },
    },
    '• ann/lakes — Maps of lakes — 120 stars\n• ben/lakes — 0 stars',
  ],
  [
    'listReleases',
    repo,
    {
      [`${lakes}/releases`]: [
        [
          { tag_name: 'v2', name: 'Winter', draft: true, prerelease: true, body: 'Ice.' },
          { tag_name: 'v1', name: 'v1', published_at: '2026-12-01T08:00:00Z' },
        ],
      ],
    },
    '• v2 — Winter — [draft] [pre-release]\n• v1 — 2026-12-01',
  ],
  [
    'getLatestRelease',
    repo,
    { [`${lakes}/releases/latest`]: { tag_name: 'v1', published_at: '2026-12-01', body: 'Ice.' } },
    'v1 — 2026-12-01\n\nIce.',
  ],
  [
    'getCommit',
    { ...repo, ref: 'v1' },
    {
      [`${lakes}/commits/v1`]: {
        sha: 'abcdef1234',
        commit: { message: 'Ice is back', author: { name: 'Ann', date: '2026-12-01' } },
        files: [{ filename: 'ice.md', status: 'modified', additions: 1, deletions: 2, patch: '+Ice' }],
      },
    },
    'Ice is back — Ann, 2026-12-01 — abcdef1\n\nIce is back\n\nice.md (modified, +1 −2)\n+Ice',
  ],
  [
    'listUserTeams',
    {},
    { 'GET /user/teams': [[{ name: 'The core', slug: 'the-core', organization: { login: 'boats' } }]] },
    '• The core — org boats, team_slug the-core',
  ],
  [
    'getFile',
    { ...repo, path: 'docs' },
    {
      [`${lakes}/contents/docs`]: [
        [
          { name: 'maps', type: 'dir', size: 0 },
          { name: 'ice.md', type: 'file', size: 12 },
        ],
      ],
    },
    '• maps — folder\n• ice.md — 12 bytes',
  ],
]

test.each(rows)('%s tells one from another', async (op, params, answers, lines) => {
  // The parameters are copied because several rows share repo. An array among the answers is a
  // sequence of replies, so an answer that is itself a list stands in a second pair of brackets.
  const { result } = await tried(`github.${op}`, { ...params }, answers)
  // An operation without a module throws here, so it cannot pass unnoticed.
  expect(moduleWith('github', op)!.formatResult('github', op, result)).toBe(lines)
})
