import { POLLINATIONS_ACCOUNT } from '#core/config'

const notices = [
  POLLINATIONS_ACCOUNT,
  'key has reached its budget',
  'raise the key budget',
  'api key used for this request',
  'anonymous users have reached the limit',
  'sign in to continue with long text',
].filter(Boolean)
/** People ask what these mean, so they count only where nothing but an error came. */
const bareError =
  /^\W*(?:free_limit|insufficient_quota)(?: (?:reached|exceeded))?\W*$|^(?:\s*\{|\W*(?:\w+ )?error(?: \d{3})?\s*[:–—-])[\s\S]*(?:free_limit|insufficient_quota)/i

/** A service tells of its accounts and limits. */
export function isProviderNotice66(reply: string): boolean {
  const start = reply.slice(0, 500)
  const folded = start.toLowerCase()
  return bareError.test(start) || notices.some((notice) => folded.includes(notice))
}
