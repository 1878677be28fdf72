import { expect, test } from 'vitest'
import { wholeTurns } from '#turn/whole-turn.fixture'

const around = wholeTurns()

const page = {
  title: 'Cron Jobs',
  url: 'https://vercel.com/docs/cron-jobs',
  content: 'On a ![x](https://a.example) clock.',
}
const shown = '- [Cron Jobs](https://vercel.com/docs/cron-jobs)\n  On a !x(https://a.example) clock.'

test.each([
  ['Search the Vercel docs for cron jobs', `From the Vercel docs:\n\n${shown}`],
  ['Look up cron jobs in the Vercel docs', `From the Vercel docs:\n\n${shown}`],
  ['Was steht in der Vercel-Doku zu cron jobs?', `Aus der Dokumentation von Vercel:\n\n${shown}`],
])('“%s” lists the pages there', async (text, expected) => {
  around.world.says('tavily', { results: [{ ...page, url: 'https://blog.example/' }, page] })
  expect(await around.say(text)).toMatchObject({ content: expected, outsideText: true })
  expect(around.world.asked.at(-1)?.body).toMatchObject({ query: '/docs cron jobs', include_domains: ['vercel.com'] })
})

test('without words it asks for them, and what isn’t there is said', async () => {
  expect((await around.say('Search the Vercel docs')).content).toBe('What should I look up in the Vercel docs?')
  for (const name of ['tavily', 'duckduckgo', 'wikipedia'] as const) around.world.says(name, {})
  expect((await around.say('Search the Vercel docs for ice')).content).toBe('Nothing in the Vercel docs matched "ice".')
})

test.each(['Write docs for my Vercel project', 'Summarise the Vercel docs on cron for me'])(
  '“%s” is for a model',
  async (text) => {
    around.models.reply('Here.')
    expect((await around.say(text)).content).toBe('Here.')
  },
)
