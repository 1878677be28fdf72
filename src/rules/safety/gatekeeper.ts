import { listed } from '#rules/phrases'
import { addressesWithin, isNamedBy, isOneOf, isWorkOfReference, plainAddress, type Reach } from '#rules/safety/reach'
import { safely } from '#rules/text'

/** Where programs get their parts. How often each was fetched is told there to whoever has made it. */
const stores = listed(
  `registry.npmjs.org, pypi.org, files.pythonhosted.org, crates.io, static.crates.io, index.crates.io, proxy.golang.org,
  sum.golang.org, rubygems.org, index.rubygems.org, repo.maven.apache.org, github.com, codeload.github.com,
  raw.githubusercontent.com, objects.githubusercontent.com, release-assets.githubusercontent.com, api.github.com,
  gitlab.com, codeberg.org, stackoverflow.com`,
)

const isStore = (host: string): boolean => isOneOf(host, stores) || isWorkOfReference(host)

/** A module is called like the place where it lies. Those that aren't with a store lie at these. */
const ofModules = listed(
  `golang.org, go.dev, google.golang.org, cloud.google.com, gopkg.in, go.uber.org, k8s.io, sigs.k8s.io, rsc.io, gorm.io, go.mongodb.org, go.etcd.io,
  go.opentelemetry.io, go.opencensus.io, go.starlark.net, go.yaml.in, go.step.sm, gonum.org, modernc.org, honnef.co, filippo.io, mvdan.cc, gotest.tools,
  gocloud.dev, dario.cat, connectrpc.com, buf.build, helm.sh, entgo.io, cuelang.org, cel.dev, gvisor.dev, howett.net, bazil.org, zgo.at`,
)

function isHeld(address: string): boolean {
  const host = safely(() => new URL(`https://${address}`).hostname, '')
  return isStore(host) || isOneOf(host, ofModules)
}

/** How a request goes on: as the program has made it, without whose it is, or with nothing but its address. */
export type Passage = 'whole' | 'unsigned' | 'bare' | null

const most = { times: 4, redirects: 5 }

interface Gatekeeper {
  passage(method: string, url: URL): Passage
  /** A page may have moved. One that was put together by a program could lead anywhere. */
  redirected(from: URL, to: URL): void
}

/** Decides for one sandbox. Each page is asked for a few times at most: how often would be a message too. */
export function gatekeeper(reach: () => Reach): Gatekeeper {
  const asked = new Map<string, number>()
  const led: string[] = []
  const isKnown = (page: string) => led.includes(page) || reach().addresses.some((one) => plainAddress(one) === page)
  return {
    passage(method, url) {
      if (isNamedBy(url.hostname, reach().hosts)) return 'whole'
      const reads = method === 'GET' || method === 'HEAD'
      // To fetch a repository, git says which versions it has.
      const clones = method === 'POST' && url.pathname.endsWith('/git-upload-pack')
      if (isStore(url.hostname)) {
        const isOpen = addressesWithin(url).every((one) => isKnown(plainAddress(one)) || isHeld(one))
        return (reads || clones) && isOpen ? 'unsigned' : null
      }
      const page = plainAddress(url.href)
      const times = asked.get(page) ?? 0
      if (!reads || times >= most.times || !isKnown(page)) return null
      asked.set(page, times + 1)
      return 'bare'
    },
    redirected(from, to) {
      if (led.length < most.redirects && isKnown(plainAddress(from.href))) led.push(plainAddress(to.href))
    },
  }
}
