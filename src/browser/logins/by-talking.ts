/*
 * Answers questions and orders about saved logins in the chat, with fixed sentences filled from
 * the vault's entries and the list of past sign-ins. Questions go through answerVaultQuery20 to
 * answerFor, which reads the vault anew each time and picks the sentence. Orders go through
 * tendLogins, which deletes after a confirmation, or else points to the form for saving and takes
 * out of the chat what may be a password. Both hand their English sentences to retell, and a vault
 * that can't be read becomes an answer instead of an error.
 */
import { askVault, fetchVaultEntries20, type SavedLogin } from '#browser/logins/identity'
import { browserSays } from '#browser/says'
import { confidedTo } from '#chats/writing/strike-out-secrets'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { confirmDlg132 } from '#kit/dialogs'
import type { LoginOrder } from '#rules/asks/login-asks'
import { userBeside } from '#rules/pages/said-login'
import { isSameSite, normalizeVaultHost20, type VaultQuestion } from '#rules/pages/saved-logins'
import { struck } from '#rules/safety/struck'
import { shortenTitle } from '#rules/text'
import { vaultAuditList57 } from '#tools/login-rules'

/** What is asked of the saved logins is answered from the vault itself: a model would guess. */

const unreachable = 'I could not reach your saved-login vault just now - please try again in a moment.'

const named = ({ host, username }: SavedLogin) => (username ? `${host} · ${username}` : host)

export function vaultListAnswer20(entries: readonly SavedLogin[]): string {
  if (entries.length === 0)
    return 'Your saved-login vault is empty - no logins saved yet. Add one in [Settings → Saved logins & keys](vexora://credentials) and I can sign you in on that site while browsing for you.'
  const lines = entries.map((entry) => `- ${named(entry)}`).join('\n')
  return `Here are the logins saved in your vault:\n\n${lines}\n\nPasswords are never shown - I only use them to sign you in on the site itself.`
}

/** For a model that answers instead. Empty when there are none, null when nobody can say. */
export async function vaultHostsContext74(): Promise<string | null> {
  const entries = await fetchVaultEntries20().catch(() => null)
  // One expression serves both cases: null is falsy and comes back as it is, while an empty array
  // is truthy and gives the empty string.
  if (!entries?.length) return entries && ''
  const lines = entries.map((entry) => `- ${named(entry)}`)
  return [
    '[Saved logins in the vault (hosts only — passwords are never shown):',
    ...lines,
    'Answer from this list only. Never invent a saved login that is not listed here.]',
  ].join('\n')
}

export async function answerVaultQuery20(chat: Chat, question: VaultQuestion): Promise<string> {
  const says = browserSays(chat)
  const isOfStrength = question.operation === 'STRENGTH'
  // A question about strength is answered with the list of past sign-ins. The operation is swapped
  // on a copy, and the sentence about strength is put in front afterwards, outside retell.
  const answer = says.retell('login', await answerFor(isOfStrength ? { ...question, operation: 'AUDIT' } : question))
  // Nothing but a site's own sign-in ever gets a password.
  return isOfStrength ? `${says('strength')}\n\n${answer}` : answer
}

async function answerFor({ operation, asks_for_secret, host }: VaultQuestion): Promise<string> {
  const entries = await fetchVaultEntries20().catch(() => null)
  if (!entries) return unreachable
  const isAboutOne = operation === 'CHECK_HOST' || operation === 'CHECK_ACCOUNT'
  // Without a host nothing is looked up, so a check then gets the answer for no saved login,
  // worded with "that site".
  const hit = host ? entries.find((entry) => isSameSite(entry.host, host)) : undefined
  const site = normalizeVaultHost20(host ?? '') || 'that site'
  if (isAboutOne && asks_for_secret)
    return hit
      ? `Yes - there is a saved login for ${hit.host}${hit.username && ` (${hit.username})`}. I can sign you in on the site itself, but I never show passwords in chat.`
      : `There is no saved login for ${site} in your vault, so there is no password I could show.`
  if (isAboutOne)
    return hit
      ? `Yes - you have a saved login for ${named(hit)}. Passwords are never shown.`
      : `No - there is no saved login for ${site} in your vault.`
  // Reached by whatever is not a check of one site, AUDIT included, so a wish for passwords gets
  // the count alone. One entry reads "1 saved login", none reads "0 saved logins".
  if (asks_for_secret)
    return `I never show passwords in chat. Your vault holds ${entries.length} saved login${entries.length === 1 ? '' : 's'} - I only use them to sign you in on the site itself.`
  return operation === 'AUDIT' ? signInsAnswer(entries) : vaultListAnswer20(entries)
}

function signInsAnswer(entries: readonly SavedLogin[]): string {
  const lines = vaultAuditList57().map(({ host, at, via }) => {
    // The name comes from what is saved now, not from the record of the sign-in: a site whose
    // login has since been deleted is listed without one.
    const username = entries.find((entry) => isSameSite(entry.host, host))?.username
    const time = new Date(at)
    // A missing or unreadable time gives an empty string, which the filter below drops together
    // with its separator.
    const when = at && !Number.isNaN(time.getTime()) ? time.toLocaleString() : ''
    return `- ${[host, username, when].filter(Boolean).join(' · ')}${via === 'always' ? ' (always for this site)' : ''}`
  })
  if (lines.length === 0)
    return 'I have not signed you into any site with a saved login yet. When I do, I record it here — ask me any time.'
  return `Here are the sites I have signed you into with a saved login:\n\n${lines.join('\n')}\n\nYou can change any of these in Settings → Permissions.`
}

/** Does what a message wants of the saved logins, and gives the answer. A password is typed into a field, never here. */
export async function tendLogins({ order, site, wish }: LoginOrder, chat: Chat, text: string): Promise<string> {
  // takeOut comes first in the "or", so it also runs on a message that already holds the struck
  // mark. Where no site is named, nothing is taken out.
  const isCleared = order === 'save' && site !== '' && (takeOut(chat, text, wish) || text.includes(struck))
  if (order === 'delete') return browserSays(chat).retell('login', await deleteLogin(site))
  // Both helpers read text, which takeOut leaves whole, so the form can still be filled in
  // beforehand. It opens only if this chat is the current one.
  if (chat.id === state.currentChatId) late.openLoginForm(site, userBeside(text), confidedTo(text)[0])
  const form = 'Type it into the form under Settings → Saved logins & keys: from there it goes straight to your vault.'
  const more = isCleared
    ? "Passwords don't belong into the chat, so I have taken out of your message what followed."
    : 'Please never write a password into the chat.'
  return browserSays(chat).retell('login', `${form} ${more}`)
}

async function deleteLogin(site: string): Promise<string> {
  const entries = await fetchVaultEntries20().catch(() => null)
  if (!entries) return unreachable
  const entry = entries.find(({ host }) => isSameSite(host, site))
  if (!entry) return `There is no saved login for ${normalizeVaultHost20(site)} in your vault.`
  // Asked only once an entry is found, so the question names the host as the vault has it. The
  // same spelling is then sent for deletion.
  const isSure = await confirmDlg132(`Delete the saved login for ${entry.host}?`, 'This cannot be undone.', 'Delete')
  if (!isSure) return `The login for ${entry.host} stays where it is.`
  try {
    await askVault('/vault/delete', { host: entry.host })
    return `Deleted: the login for ${entry.host} is no longer in your vault.`
  } catch {
    return `The login for ${entry.host} could not be deleted - please try again in a moment.`
  }
}

/** What a message says after its wish may be a password. True when there was something. */
function takeOut(chat: Chat, text: string, wish: string): boolean {
  // For "Save my login for shop.example: ann, hunter2" with the wish "Save my login for
  // shop.example", this is ": ann, hunter2". A rest without a letter or digit, such as "!", counts
  // as nothing.
  const more = text.slice(text.indexOf(wish) + wish.length)
  if (!text.includes(wish) || !/[\p{L}\d]/u.test(more)) return false
  const message = chat.messages.findLast(({ role, content }) => role === 'user' && content.includes(more.trim()))
  if (message) message.content = `${message.content.replace(more, '')} [taken out]`
  // A new chat is called by its first message.
  if (chat.title.includes(wish.slice(0, 20))) chat.title = shortenTitle(wish, 64)
  // Saved after both changes, so the stored chat gets the shortened message and the new title
  // together.
  save(chat)
  return true
}
