import { asJson, askServer, ofChat, type ServerAnswer } from '#connectors/ask-service'
import { connBgSyncAllowed74 } from '#connectors/records'
import { signInOf } from '#connectors/sign-in'
import { shape, text } from '#core/readers'
import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'

export interface SignedInAccount {
  email: string
  scopeLevel: string
  default: boolean
}

export interface ConnectorStatus {
  /** Null when nobody could say: that is neither an alarm nor a sign-in. */
  valid: boolean | null
  reason: string
  /** Whether a harmless read has proven the key. Missing where the server doesn't say. */
  probed?: boolean
  missing: string
  email: string
  scopeLevel: string
  keyFingerprint: string | null
  needs_reauth: boolean
  repair_url: string
}

/** Who asks: the user in a chat, or something that runs by itself. And by which of several accounts. */
interface MailOptions {
  isBackground?: boolean
  account?: string
}

export type MailDraft = Partial<
  Record<'to' | 'cc' | 'bcc' | 'subject' | 'body' | 'threadId' | 'inReplyTo' | 'references', string>
>

/** A file that goes along, in Base64. */
export interface SentFile {
  name: string
  type: string
  content: string
}

/** Who has signed in there, where it is several: each has mails and plans of their own. An empty name is the only one. */
export async function accountsToAsk(tile: string): Promise<string[]> {
  const accounts = 'provider' in signInOf(tile) ? await connAccounts74(tile) : []
  return accounts.length > 1 ? accounts.map(({ email }) => email) : ['']
}

/** As the server has sent it, or with an `error` and the status that it came with. */
export type MailAnswer = Record<string, unknown> & { ok: boolean; error?: string; status?: number }

export async function gmailSearch64(
  query: string,
  count?: number,
  options: MailOptions & { includeDrafts?: boolean } = {},
): Promise<MailAnswer> {
  return askMail('search', options, {
    q: textOf(query),
    max: Math.min(10, Math.max(1, Math.floor(count || 5))),
    ...(options.includeDrafts === true && { includeDrafts: true }),
  })
}

/** Without the permission to send, the server refuses with "scope_missing" and asks nobody. */
export async function gmailSend74(
  draft: MailDraft & { attachments?: readonly SentFile[] },
  options: MailOptions = {},
): Promise<MailAnswer> {
  const { to, cc, bcc, subject, body, threadId, inReplyTo, references, attachments = [] } = draft
  const fields = { to, cc, bcc, subject, body, threadId, inReplyTo, references }
  return askMail('send', options, {
    ...Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, textOf(value)])),
    ...(attachments.length > 0 && { attachments }),
  })
}

const readMailAnswer = shape<MailAnswer>(() => ({ ok: false }))

async function askMail(what: string, { isBackground, account }: MailOptions, body: object): Promise<MailAnswer> {
  if (isBackground && !connBgSyncAllowed74('gmail')) return { ok: false, error: 'bg_sync_denied' }
  const answer = await askServer(`/api/gmail/${what}`, asJson({ ...body, ...(account && { account }), ...ofChat() }))
  if (answer.status === 0) return { ok: false, error: 'network' }
  const read = answer.isGood && readMailAnswer(answer.body)
  if (read) return read
  return { ok: false, error: text(answer.body?.error) || 'request_failed', status: answer.status }
}

/** Whether the sign-in allows a command: "search" or "send". Null when the server can't be asked. */
export async function gmailPermissionProbe119(
  command: string,
  account?: string,
): Promise<Record<string, unknown> | null> {
  const query = new URLSearchParams({ command, ...(account && { account }) })
  return whenOk(await askServer(`/api/gmail/permission?${query}`))
}

/** The server keeps its own copy, by which it leaves drafts out of searches. */
export async function gmailPermissionsSync119(drafts: string): Promise<boolean> {
  return whenOk(await askServer('/api/gmail/permissions', asJson({ drafts: drafts || 'allow' }))) !== null
}

/** The accounts with which a service is signed in; none as well when nobody could say. */
export async function connAccounts74(id: string): Promise<SignedInAccount[]> {
  return (await signedInAccounts(id)) ?? []
}

/** The same, but null when nobody could say. */
export async function signedInAccounts(id: string): Promise<SignedInAccount[] | null> {
  const answer = whenOk(await askServer(`/api/connectors/accounts?${serviceOf(id)}`))
  if (!Array.isArray(answer?.accounts)) return null
  return answer.accounts.filter(isRecord).flatMap((account) => {
    const email = text(account.email)
    return email ? [{ email, scopeLevel: text(account.scopeLevel) || 'read', default: account.default === true }] : []
  })
}

/** Whether its sign-in, or its key, still works. */
export async function connStatus74(id: string): Promise<ConnectorStatus> {
  const { body } = await askServer(`/api/connectors/status?${serviceOf(id)}`)
  const answer = body?.ok === true && typeof body.valid === 'boolean' ? body : {}
  return {
    valid: (answer.valid as boolean | undefined) ?? null,
    reason: text(answer.reason) ?? '',
    ...(typeof answer.probed === 'boolean' && { probed: answer.probed }),
    missing: text(answer.missing) ?? '',
    email: text(answer.email) ?? '',
    scopeLevel: text(answer.scopeLevel) || 'read',
    keyFingerprint: text(answer.keyFingerprint) || null,
    needs_reauth: answer.needs_reauth === true,
    repair_url: text(answer.repair_url) ?? '',
  }
}

/** Outlook's calendar stands for all of its three services. */
function serviceOf(id: string): URLSearchParams {
  return new URLSearchParams({ service: id === 'outlook' ? 'outlook-calendar' : id })
}

function whenOk({ isGood, body }: ServerAnswer): Record<string, unknown> | null {
  return isGood && body?.ok === true ? body : null
}
