import { sha256hex20 } from '#rules/hash'

/**
 * Stands in the link by which the app itself opens a page that was built, with what was entered there. Whoever writes another link to it, in a mail or
 * a shared chat, doesn't know the token, and so can't say what was entered.
 */
export const proofOfLink = (token: string, page: string): string => sha256hex20(`link:${token}:${page}`).slice(0, 32)
