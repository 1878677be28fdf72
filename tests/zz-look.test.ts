/*
 * Takes pictures of the feed and of one note opened for change, on desktop and phone, each in dark
 * and light. Each pass asks for a new device, puts the same saved state in place before the page
 * loads, waits for the connection and only then goes to the feed. Nothing is compared: the images
 * land in /tmp/rows, and the test passes as long as its steps can be carried out.
 */
import { desktop, phone, test } from './support/app'
import { startWith, savedChat } from './support/saved-state'
import { isConnected } from './support/talk'

const now = Date.now()
/**
 * What `more` holds is spread last and so wins over the defaults: the first post becomes an
 * 'action' with a deadline, while the second stays an unseen 'note'.
 */
const post = (id: string, title: string, body: string, more = {}) => ({ id, title, body, why: 'Written from your brief.', at: now - 3600_000, seen: false, loved: false, deadline: '', kind: 'note', source: 'brief', ...more })
const posts = [
  post('a', 'Tomatoes want to wait', 'Nights below ten degrees set young tomato plants back by weeks. Wait until the ice saints are over, and harden them in the shade for a week before.', { deadline: '2027-01-05', kind: 'action' }),
  post('b', 'A new comet in January', 'C/2026 A1 can be seen with binoculars from the tenth, low in the west, an hour after sunset.'),
  post('c', 'Balcony boxes in winter', 'Heather and Christmas roses bloom until March, and need water on frost-free days.', { seen: true, loved: true }),
  post('d', 'Rocket reuse', 'The first stage has now flown for the thirtieth time.', { seen: true }),
  post('e', 'Lavender', 'Cut it back in April, never into the old wood.', { seen: true }),
]
const feed104 = { posts, queue: [], brief: 'Ideas for my balcony garden, and what is new in space travel', taste: { likedWords: [], mutedScaffolds: [], unwanted: [] }, lastGen: now - 3600_000, introShown: true, briefAck173: true, order: [], isOff: false }

test('look', async ({ newDevice }) => {
  for (const [name, options] of [['desk', desktop], ['phone', phone]] as const)
    for (const colorScheme of ['dark', 'light'] as const) {
      const page = await newDevice({ ...options, colorScheme })
      const chat = savedChat('x', ['Hello', 'Hi'])
      await startWith(page, [chat], { feed104, perms105: { items: { 'w1': { read: 'allow', write: 'ask' } }, trainingOptOut: false } } as never)
      await page.goto('/')
      await isConnected(page)
      await page.evaluate(() => (window as any).__open?.())
      const shot = (what: string) => page.screenshot({ path: `/tmp/rows/${what}-${name}-${colorScheme}.png` })
      const feed = page.locator('[data-rail173="feed"]:visible, [data-nav105="feed"]:visible').first()
      // The count is taken at once, without waiting. If neither entry is visible at that moment,
      // the button named Feed is pressed instead.
      if (await feed.count()) await feed.click()
      else await page.getByRole('button', { name: 'Feed' }).first().click()
      await page.locator('.feed-note').first().waitFor()
      await page.waitForTimeout(500)
      await shot('feed')
      // The label holds the first post's title, so the two have to change together.
      await page.getByRole('button', { name: 'Change “Tomatoes want to wait”' }).click()
      await page.waitForTimeout(400)
      await shot('feed-edit')
    }
})
