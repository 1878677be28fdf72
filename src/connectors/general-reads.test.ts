import { expect, test } from 'vitest'
import { generalReads } from '#connectors/general-reads'

test.each([
  ['What is new in ann/lakes?', 'is:issue is:open repo:ann/lakes'],
  ['Gibt es offene Pull Requests in ann/lakes?', 'is:pull-request is:open repo:ann/lakes'],
  ['Which tickets and/or bugs are open?', 'is:issue is:open involves:@me'],
  ['Which issues/PRs are open?', 'is:pull-request is:open involves:@me'],
  ['Is an issue of https://github.com/ann/lakes/issues open since 12/24?', 'is:issue is:open repo:ann/lakes'],
  ['See https://a.example/b/c and tell me what is open', 'is:issue is:open involves:@me'],
])('“%s” asks GitHub for %s', (question, q) => {
  expect(generalReads.github!.params('', question)).toEqual({ q })
})
