import { offer, onFirstCall } from '#core/late'

declare module '#core/records' {
  interface Connector {
    /** Missing for a service that was never connected. */
    state?: 'connected' | 'pending' | 'attention' | 'disconnected'
    email?: string
    scopeLevel?: 'read' | 'write'
    /** By what is permitted, in plain words. */
    perms?: Record<string, 'allow' | 'ask' | 'deny'>
    /** The service wants the user to sign in again. */
    needsReauth?: boolean
  }
}

const connectors = onFirstCall(() => import('#connectors/saved-logins'), 'openLoginForm')
type Connectors = typeof connectors

declare module '#core/late' {
  interface Offers extends Connectors {}

  interface Wishes {
    /** Before a reset, which removes what a sign-out needs. The names of the services that could not be reached. */
    signOutOfServices(): Promise<string[]>
    connFind76(service: string): boolean
    openConnDetail64(service: string): void
  }
}

offer(connectors)
