import type { Leg } from '#connectors/operations/leg'

/** What the user has typed or signed in with, as one service needs it. It never leaves the server but to that service. */
export interface Credential {
  /** The key, or the token of a sign-in. */
  key: string
  /** What was typed beside the key, by its name. */
  extras: Readonly<Record<string, string>>
}

/** What an operation was asked with. All that the leg marks as required is there; anything may be of any kind. */
export type Parameters = Readonly<Record<string, unknown>>

export interface SentFile {
  name: string
  type: string
  bytes: Buffer
}

/**
 * Asks one service as the user. A path is made with `at`, so that no parameter leads anywhere else. Answers are what the
 * service has sent: JSON as a value, anything else as text. Whatever isn't a success is thrown as a `Refused`.
 */
export interface Api {
  get(path: Path, query?: Query): Promise<unknown>
  post(path: Path, body?: unknown, query?: Query): Promise<unknown>
  put(path: Path, body?: unknown, query?: Query): Promise<unknown>
  patch(path: Path, body?: unknown, query?: Query): Promise<unknown>
  delete(path: Path, query?: Query): Promise<unknown>
  /** For bodies that are no JSON, own headers, and files that come back. */
  send(path: Path, wanted: Raw): Promise<Received>
  credential: Credential
  /** What was answered last was a page of a longer list. */
  readonly isPart: boolean
  /** The user's own, which travels with them. What the server does by itself has none, and goes by that of the service. */
  zone?: string
}

/** What is absent or empty isn't sent. */
export type Query = Readonly<Record<string, unknown>>

export interface Raw {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  query?: Query
  headers?: Readonly<Record<string, string>>
  body?: string | Buffer
  /** Another host of the same service, which stands in its `hosts`. */
  base?: string
}

export interface Received {
  status: number
  type: string
  headers: Readonly<Record<string, string | string[] | undefined>>
  bytes: Buffer
}

export type Run = (api: Api, parameters: Parameters, file?: SentFile) => Promise<unknown>

type AbsentIn<L extends Leg> = L extends { absent: readonly (infer Name)[] } ? Name : never

/** How one service is asked. Each operation that it offers has a function here, which the compiler sees to. */
export interface Service<L extends Leg = Leg> {
  /** `https://api.service.example/v1`, without a slash at its end. */
  base: string | ((credential: Credential) => string)
  /**
   * Where else `base` and `send` may lead, as `upload.service.example`, or `.service.example` for all below it. Nobody
   * else is ever shown the credential.
   */
  hosts?: readonly string[]
  /** What lets us in, and what each request carries besides. */
  headers(credential: Credential): Record<string, string>
  ops: { readonly [Name in Exclude<keyof L['ops'], AbsentIn<L>>]: Run }
  /**
   * For app credentials, whose fields stand in `extras`: gets the token that becomes the `key`. Here `ask` sends none of
   * the headers above.
   */
  exchange?: (ask: Api) => Promise<string>
  /** A harmless read that proves a key. Without one a key can't be proven. */
  probe?: (api: Api) => Promise<unknown>
  /** What a refusal means, where its status doesn't say: a code that the app has words for. */
  codeOf?: (said: Readonly<Record<string, unknown>>) => string | undefined
  /** In bytes, where a service takes less than 25 MB at once. */
  largestFile?: number
}

declare const made: unique symbol
export type Path = string & { [made]: true }

/** at`/repos/${owner}/${repo}/issues`: each value is one step of the path, whatever it holds. */
export function at(steps: TemplateStringsArray, ...values: unknown[]): Path {
  return String.raw({ raw: steps }, ...values.map(step)) as Path
}

/** at`/files${inFolders(path)}`: the folders of a path stay folders, and none leads upwards. */
export function inFolders(path: unknown): Folders {
  return new Folders(
    String(path ?? '')
      .split('/')
      .filter((name) => name && name !== '.' && name !== '..')
      .map((name) => `/${encodeURIComponent(name)}`)
      .join(''),
  )
}

class Folders {
  constructor(readonly path: string) {}
}

function step(value: unknown): string {
  if (value instanceof Folders) return value.path
  const text = encodeURIComponent(String(value ?? ''))
  // Without it the path is that of something else: of the whole list instead of one entry.
  if (!text.trim()) throw new Refused('invalid_request')
  // Browsers and servers alike take these for steps up, also when they are encoded.
  return /^\.{1,2}$/.test(text) ? text.replaceAll('.', '%252E') : text
}

/**
 * What follows once a change has been made. When it fails, whoever hears that nothing was done would do it all again:
 * without an answer they are told to look first.
 */
export async function afterChange<T>(next: Promise<T>): Promise<T> {
  try {
    return await next
  } catch {
    throw new Refused('no_answer')
  }
}

/** Why a service did nothing, as the app words it. */
export class Refused extends Error {
  constructor(
    readonly code: string,
    readonly details: { missing?: string; address?: string; detail?: string } = {},
  ) {
    super(code)
  }
}
