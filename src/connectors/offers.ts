import { offer, onFirstCall } from '#core/late'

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
