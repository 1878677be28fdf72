import { recordOf } from '#rules/record'
import type { Environment } from '../environment'
import { type Api, at } from './service'

/** Who lets Vexora ask: `GOOGLE_CLIENT_ID` and `GOOGLE_CLIENT_SECRET`, as whoever runs the server got them there. */
export interface Client {
  id: string
  secret: string
}

export interface Identity {
  /** By which users know their account. Where a provider tells no address, what else it calls them. */
  email: string
  name: string
}

export type Level = 'read' | 'write'

/** Where users sign in, and what is asked for there. */
export interface Provider {
  /** As people know it. */
  name: string
  /** What the settings begin with, and the app's error codes. */
  setting: string
  code?: string
  /** Where the user is asked, with what it wants besides. */
  page: string
  asks?: Readonly<Record<string, string>>
  /** Where codes become tokens, and old tokens new ones. */
  tokens: string
  /** The client shows itself in a header instead of the body. */
  basic?: true
  /** Where a grant is given back. Without one it is forgotten here. */
  revoke?: {
    url: string
    /** What proves that we may: the token alone, the client beside it, or the token as with any other request. */
    by: 'token' | 'client' | 'bearer'
    /** Also ends what the same account has granted for other services, or on other devices. */
    endsAll?: true
  }
  /** Asked for with every sign-in. */
  identity?: readonly string[]
  /** By service: what only reads, and what reads and writes. Without a row, the provider goes by a list of its own. */
  scopes?: Readonly<Record<string, Readonly<Record<Level, readonly string[]>>>>
  /** The beginning that its scopes may have. */
  prefix?: string
  /** Its own interface, which tells whose account it is. */
  api: string
  who(api: Api): Promise<Identity>
}

const forms = ['forms.body.readonly', 'forms.responses.readonly', 'drive.metadata.readonly']
const dropboxReads = ['files.metadata.read', 'files.content.read', 'sharing.read']
const canvaReads = ['design:meta:read', 'design:content:read', 'folder:read', 'asset:read']

const text = (value: unknown) => (typeof value === 'string' ? value : '')

const rows = {
  google: {
    name: 'Google',
    setting: 'GOOGLE',
    page: 'https://accounts.google.com/o/oauth2/v2/auth',
    // Without the question it gives nothing with which a token can be renewed.
    asks: { access_type: 'offline', prompt: 'consent select_account' },
    tokens: 'https://oauth2.googleapis.com/token',
    revoke: { url: 'https://oauth2.googleapis.com/revoke', by: 'token', endsAll: true },
    identity: ['openid', 'email', 'profile'],
    prefix: 'https://www.googleapis.com/auth/',
    scopes: {
      gmail: { read: ['gmail.readonly'], write: ['gmail.modify'] },
      gcal: { read: ['calendar.readonly'], write: ['calendar'] },
      gdrive: { read: ['drive.readonly'], write: ['drive'] },
      gcontacts: { read: ['contacts.readonly'], write: ['contacts.readonly'] },
      // Files become documents through Drive, which then shows Vexora those alone.
      gdocs: { read: ['documents.readonly'], write: ['documents', 'drive.file'] },
      gsheets: { read: ['spreadsheets.readonly'], write: ['spreadsheets'] },
      gslides: { read: ['presentations.readonly'], write: ['presentations', 'drive.file'] },
      gtasks: { read: ['tasks.readonly'], write: ['tasks'] },
      // Drive tells which forms there are, and nothing of what files hold.
      gforms: { read: forms, write: forms },
    },
    api: 'https://openidconnect.googleapis.com',
    async who(api) {
      const { email, name } = recordOf(await api.get(at`/v1/userinfo`))
      return { email: text(email), name: text(name) }
    },
  },
  microsoft: {
    name: 'Microsoft',
    setting: 'MICROSOFT',
    code: 'ms',
    page: 'https://login.microsoftonline.com/common/oauth2/v2.0/authorize',
    asks: { prompt: 'select_account' },
    tokens: 'https://login.microsoftonline.com/common/oauth2/v2.0/token',
    identity: ['openid', 'email', 'profile', 'offline_access', 'User.Read'],
    prefix: 'https://graph.microsoft.com/',
    scopes: {
      // The settings tell in which zone the user's clocks are.
      outlook: {
        read: ['Mail.Read', 'Calendars.Read', 'Contacts.Read', 'MailboxSettings.Read'],
        write: ['Mail.ReadWrite', 'Mail.Send', 'Calendars.ReadWrite', 'Contacts.Read', 'MailboxSettings.Read'],
      },
      onedrive: { read: ['Files.Read'], write: ['Files.ReadWrite'] },
      sharepoint: { read: ['Sites.Read.All'], write: ['Sites.ReadWrite.All'] },
    },
    api: 'https://graph.microsoft.com',
    async who(api) {
      const { mail, userPrincipalName, displayName } = recordOf(await api.get(at`/v1.0/me`))
      return { email: text(mail) || text(userPrincipalName), name: text(displayName) }
    },
  },
  box: {
    name: 'Box',
    setting: 'BOX',
    page: 'https://account.box.com/api/oauth2/authorize',
    tokens: 'https://api.box.com/oauth2/token',
    revoke: { url: 'https://api.box.com/oauth2/revoke', by: 'client' },
    scopes: { box: { read: ['root_readonly'], write: ['root_readwrite'] } },
    api: 'https://api.box.com',
    async who(api) {
      const { login, name } = recordOf(await api.get(at`/2.0/users/me`))
      return { email: text(login), name: text(name) }
    },
  },
  dropbox: {
    name: 'Dropbox',
    setting: 'DROPBOX',
    page: 'https://www.dropbox.com/oauth2/authorize',
    asks: { token_access_type: 'offline' },
    tokens: 'https://api.dropboxapi.com/oauth2/token',
    revoke: { url: 'https://api.dropboxapi.com/2/auth/token/revoke', by: 'bearer' },
    identity: ['account_info.read'],
    scopes: {
      dropbox: {
        read: dropboxReads,
        write: [...dropboxReads, 'files.metadata.write', 'files.content.write', 'sharing.write'],
      },
    },
    api: 'https://api.dropboxapi.com',
    async who(api) {
      const { email, name } = recordOf(await api.post(at`/2/users/get_current_account`, null))
      return { email: text(email), name: text(recordOf(name).display_name) }
    },
  },
  canva: {
    name: 'Canva',
    setting: 'CANVA',
    page: 'https://www.canva.com/api/oauth/authorize',
    tokens: 'https://api.canva.com/rest/v1/oauth/token',
    basic: true,
    revoke: { url: 'https://api.canva.com/rest/v1/oauth/revoke', by: 'client' },
    identity: ['profile:read'],
    scopes: {
      canva: {
        read: canvaReads,
        write: [...canvaReads, 'design:content:write', 'folder:write', 'asset:write'],
      },
    },
    api: 'https://api.canva.com',
    async who(api) {
      const name = text(recordOf(recordOf(await api.get(at`/rest/v1/users/me/profile`)).profile).display_name)
      return { email: name, name }
    },
  },
  gumroad: {
    name: 'Gumroad',
    setting: 'GUMROAD',
    page: 'https://gumroad.com/oauth/authorize',
    tokens: 'https://api.gumroad.com/oauth/token',
    identity: ['view_profile'],
    scopes: {
      gumroad: { read: ['view_sales'], write: ['view_sales', 'edit_products', 'edit_sales', 'mark_sales_as_shipped'] },
    },
    api: 'https://api.gumroad.com',
    async who(api) {
      const { email, name } = recordOf(recordOf(await api.get(at`/v2/user`)).user)
      return { email: text(email) || text(name), name: text(name) }
    },
  },
  gusto: {
    name: 'Gusto',
    setting: 'GUSTO',
    page: 'https://api.gusto.com/oauth/authorize',
    tokens: 'https://api.gusto.com/oauth/token',
    api: 'https://api.gusto.com',
    async who(api) {
      // It tells the company's number alone.
      await api.get(at`/v1/token_info`)
      return { email: '', name: '' }
    },
  },
  hootsuite: {
    name: 'Hootsuite',
    setting: 'HOOTSUITE',
    page: 'https://platform.hootsuite.com/oauth2/auth',
    tokens: 'https://platform.hootsuite.com/oauth2/token',
    basic: true,
    // What it answers names the first of them alone.
    identity: ['offline', 'read:messages', 'read:analytics', 'read:social_profile'],
    api: 'https://platform.hootsuite.com',
    async who(api) {
      const { email, fullName } = recordOf(recordOf(await api.get(at`/v1/me`)).data)
      return { email: text(email), name: text(fullName) }
    },
  },
  linear: {
    name: 'Linear',
    setting: 'LINEAR',
    page: 'https://linear.app/oauth/authorize',
    tokens: 'https://api.linear.app/oauth/token',
    revoke: { url: 'https://api.linear.app/oauth/revoke', by: 'bearer' },
    scopes: { linear: { read: ['read'], write: ['read', 'write'] } },
    api: 'https://api.linear.app',
    async who(api) {
      const answer = recordOf(await api.post(at`/graphql`, { query: '{ viewer { name email } }' }))
      const { email, name } = recordOf(recordOf(answer.data).viewer)
      return { email: text(email), name: text(name) }
    },
  },
  github: {
    name: 'GitHub',
    setting: 'GITHUB',
    page: 'https://github.com/login/oauth/authorize',
    tokens: 'https://github.com/login/oauth/access_token',
    // What it may do is set where the app is registered, and a scope would let it write everywhere.
    scopes: { github: { read: [], write: [] } },
    api: 'https://api.github.com',
    async who(api) {
      const { login, email, name } = recordOf(await api.get(at`/user`))
      return { email: text(email) || text(login), name: text(name) || text(login) }
    },
  },
} as const satisfies Record<string, Provider>

const providers: Readonly<Record<string, Provider>> = rows

export const providerNames: string[] = Object.keys(providers)

export function providerOf(name: unknown): Provider | undefined {
  return typeof name === 'string' && Object.hasOwn(providers, name) ? providers[name] : undefined
}

export type Clients = Readonly<Record<string, Client>>

export function readClients(environment: Environment): Clients {
  const found = Object.entries(providers).flatMap(([name, { setting }]) => {
    const [id, secret] = ['ID', 'SECRET'].map((part) => environment[`${setting}_CLIENT_${part}`]?.trim() ?? '')
    return id ? [[name, { id, secret }]] : []
  })
  return Object.fromEntries(found)
}

/** Whether a service is signed into here. A token that is kept for another one would be shown to strangers. */
export function opens({ scopes, setting }: Provider, service: string): boolean {
  return scopes ? Object.hasOwn(scopes, service) : service === setting.toLowerCase()
}

/** What has to be granted for a service, without the beginning that a provider's scopes share. */
export function scopesFor({ scopes }: Provider, service: string, level: Level): readonly string[] {
  return scopes && Object.hasOwn(scopes, service) ? scopes[service]![level] : []
}

/** As they are asked for. */
export function inFull({ identity = [], prefix = '' }: Provider, scopes: readonly string[]): string {
  return [...identity, ...scopes.map((scope) => prefix + scope)].join(' ')
}

/** As `scopes` has them, whatever form they came back in. */
export function inShort({ prefix = '' }: Provider, granted: string): string[] {
  return granted
    .split(/[\s,]+/)
    .filter(Boolean)
    .map((scope) => (scope.startsWith(prefix) ? scope.slice(prefix.length) : scope))
}
