/*
 * Follows one saved chat through the ledger to see which description it yields and when a plan no
 * longer fits it. `wants` files a claim against the chat's only message, `wantedNow` reads the
 * ledger back, and `isStale` holds a plan against the result. The order of the calls matters,
 * since each added claim changes what the next line reads.
 */
import { beforeEach, expect, test } from 'vitest'
import { transitionConversationState20 } from '#builder/conversation'
import { isStale, wantedNow } from '#builder/plan/description'
import { type BuildSpec, ledgerAdd20 } from '#builder/plan/requirements'
import type { StagedPlan } from '#builder/plan/shown-plan'
import type { Chat } from '#core/records'
import { freshState } from '../../../tests/support/fresh-state'
import { savedChat } from '../../../tests/support/saved-state'

let chat: Chat

beforeEach(() => {
  freshState()
  chat = savedChat('c', ['A lamp finder. Then a diary.'])
  // The claims cite the message by this id, and their quotes are stretches of its text.
  chat.messages[0]!.id20 = 'm'
})

const wants = (claim: string, quote: string, type = 'purpose') =>
  ledgerAdd20(chat, { claim_id: claim, claim, type, polarity: 'POSITIVE', source_message_id: 'm', quote })

test('what the browser has found for a build belongs to it once the user has said what it is for', () => {
  const found = { claim_id: 'found1', claim: 'Lamp 1: 39 euros', type: 'feature', polarity: 'POSITIVE' }
  const requirements = [{ ...found, source_message_id: '', quote: '' }]
  const seedSpec20: BuildSpec = { specText: 'Lamp 1: 39 euros', requirements, revision20: 0, what_user_wants: '' }
  transitionConversationState20(chat, { seedSpec20 })
  // Findings alone are no wish: with an empty ledger `wantedNow` gives null, though the seed has a
  // requirement.
  expect(wantedNow(chat)).toBeNull()
  wants('Lamp finder', 'lamp finder')
  expect(wantedNow(chat)?.specText).toBe('Lamp finder\nLamp 1: 39 euros')
})

test('a wish that comes while a build is written is for the next one', () => {
  wants('Lamp finder', 'lamp finder')
  chat.buildJob = { status: 'building', requirements20: wantedNow(chat)!.requirements }
  wants('Diary', 'diary')
  // Both claims cite message m, so their claim ids alone tell them apart. "Lamp finder|m" is taken
  // by the running build, and "Diary|m" is left.
  expect(wantedNow(chat)?.specText).toBe('Diary')
})

test('a plan is out of date when something else is wanted, and not when the same is said again', () => {
  wants('Lamp finder', 'lamp finder')
  const plan: StagedPlan = { files: [], specCanonical34: 'of something else', specRevision20: 1 }
  // The canonical text matches nothing, but revision 1 equals the ledger's, which settles it
  // before any hash is compared.
  expect(isStale(chat, plan)).toBe(false)
  wants('Diary', 'diary')
  // The second claim moved the ledger past revision 1, so now the hashes are compared, and they
  // differ.
  expect(isStale(chat, plan)).toBe(true)
})
