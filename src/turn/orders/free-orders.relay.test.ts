import { expect, test, vi } from 'vitest'
import '#builder/offers'
import '#settings/offers'
import '#voice/offers'
import { state } from '#core/state'
import { emptyShelfRecord } from '#rules/builds/build-shelf'
import { wholeTurns } from '#turn/whole-turn.fixture'
import type { Wish } from '#wishes/wish'

vi.mock('#wishes/table', async (whole) => {
  const { wishes } = await whole<typeof import('#wishes/table')>()
  // As the README adds it.
  const pack: Wish = {
    name: 'pack',
    told: { what: 'what to take along' },
    isNear: (_, message) => /\bpack\b/i.test(message),
    act: ({ what = '' }) => `Packed: ${what}.`,
  }
  return { wishes: [...wishes, pack] }
})

const around = wholeTurns()

test.each([
  [
    'Chuck out my Budget app, I never use it',
    'library',
    'Budget | delete |',
    /Budget.*(?:deleted|gone|removed)|(?:Deleted|Removed).*Budget/,
  ],
  ['No more talking out loud from now on', 'silence', 'always', /aloud|silent/],
  ['Hand me all my chats as one file so nothing is lost', 'backup', 'all chats', /vexora-backup\.json|file/],
  ['Make this thing less bright, it blinds me', 'look', 'dark', /look is Dark now/],
  ['Write everything here bigger, my eyes are bad', 'look', 'larger', /text is larger now/],
  ['Pack my charger', 'pack', 'my charger', /^Packed: my charger\.$/],
])('a model with a key is told what it can order, and it is done: %s', async (text, name, body, said) => {
  await around.connect({ MODEL_KEY: 'secret' })
  state.jobShelf20 = [{ ...emptyShelfRecord(), id: 'budget', name: 'Budget' }]
  around.models.when(
    () => true,
    ({ messages }) => {
      const told = messages.map(({ content }) => String(content)).join('\n')
      if (told.includes('[You order:')) return 'Yes.'
      return told.includes(`\`\`\`${name}\n`) ? `\`\`\`${name}\n${body}\n\`\`\`` : '```more\nanything else\n```'
    },
  )
  expect((await around.say(text)).content).toMatch(said)
})
