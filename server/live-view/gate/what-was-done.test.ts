import { expect, test } from 'vitest'
import { openLinksDone } from './what-was-done'

const site = 'https://loans.example/'

test('whoever wants the page of a link back that has done something gets the one before, also after a restart', () => {
  let kept: unknown
  const done = openLinksDone([{ url: 7 }, 'broken'], (all) => {
    kept = all
  })
  done.note(`${site}renew?id=7`, `${site}mine`)
  // Pressed on that very page, and a sign-out that ends at the front page.
  done.note(`${site}renew?id=8`, `${site}renew?id=7`)
  done.note(site, `${site}mine`)
  done.note(`${site}join`, 'https://news.example/today')
  done.note(`${site}login`, `${site}mine`)
  done.note(`${site}out`, `${site}mine`)
  done.forget(`${site}out`)
  for (const one of [done, openLinksDone(JSON.parse(JSON.stringify(kept)))])
    expect(
      ['renew?id=7', 'renew?id=8#top', 'renew?id=9', '', 'join', 'out', 'login'].map((path) =>
        one.pageFor(site + path),
      ),
    ).toEqual([`${site}mine`, `${site}mine`, `${site}renew?id=9`, site, site, `${site}out`, `${site}login`])
})
