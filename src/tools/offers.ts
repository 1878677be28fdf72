import '#tools/commands/at-start'
import { addControls } from '#chats/messages/row-parts'
import { guard } from '#core/guard'
import { offer, onFirstCall } from '#core/late'
import { nowDoes } from '#models/abilities'
import type { ToolInputs } from '#tools/look-ups'
import { Password40 } from '#tools/made-here/shown-passwords'

/** A tool that is to run for a message: a row of `tools/look-ups.ts`, and what that one takes. */
export interface ToolRequest extends ToolInputs {
  type: string
  /** Shown while it runs. */
  label?: string
}

declare module '#core/records' {
  interface Chat {
    /** A skill that was shown, and runs only after the user's yes. */
    pendingSkill20?: { name: string; argsText: string; at: number } | null
  }
}

const permissions = onFirstCall(() => import('#tools/permissions'), 'permAsk6')

const skills = onFirstCall(() => import('#tools/skills'), 'runSkill20')

const site = onFirstCall(() => import('#tools/outside/site'), 'apiPost')
const pages = onFirstCall(() => import('#tools/read-url'), 'readUrlDeterministic20')
const links = onFirstCall(() => import('#tools/search/check-links'), 'verifyLinks75')
nowDoes('pages')
nowDoes('search')

const aside = onFirstCall(() => import('#tools/side-question'), 'askAside')

const tools = {
  Password40,
  ...site,
  ...pages,
  ...links,
  ...skills,
  /** Asks the user whether data may go to a service. Where it can't be asked, it may not. */
  permAsk6: (...question: Parameters<typeof permissions.permAsk6>): Promise<boolean> =>
    guard('Asking for a permission', () => permissions.permAsk6(...question), false),
}
type Tools = typeof tools

declare module '#core/late' {
  interface Offers extends Tools {}
}

offer(tools)

addControls({
  'data-aside': {
    title: 'Ask on the side',
    icon: 'help',
    rows: ['assistant'],
    in: 'menu',
    press: ({ chat, message }) => aside.askAside(chat, message),
  },
})
