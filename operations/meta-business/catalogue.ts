/*
 * Describes the operations on catalogues, stock, promotions, orders and checkout, mostly as
 * entries for one shared leg. In such an entry `read` turns the raw input into parameters or
 * answers null if something is lacking, `operation` names the call, and `confirm` holds the
 * question to ask before a change. Four operations on setup, publishing and store outcomes stand
 * apart: they check their input themselves and call an adapter of their own. No state is kept
 * between calls.
 */
import { numberFrom, numberWithin } from '#operations/kit/read'
import {
  asSent,
  call,
  type Input,
  id,
  invalid,
  isConfirmed,
  legTo,
  type Operation,
  span,
  text,
  tooLong,
  unconfirmed,
  word,
} from '#operations/meta-business/frame'
import { listOf, recordOf } from '#rules/record'

const leg = legTo('meta_catalog')

const itemTypes = ['product', 'hotel', 'flight', 'destination', 'home_listing', 'vehicle'] as const
const itemActions = ['create', 'list', 'get', 'update', 'delete'] as const
/**
 * The part of itemActions that alters a catalogue; 'list' and 'get' are left out because they only
 * read. A new action that writes has to be added to both lists.
 */
const itemChanges = ['create', 'update', 'delete']

/**
 * Gives an object so that it can be spread into parameters. The id may be empty, so each reader
 * tests it before use.
 */
const catalogue = ({ catalogId }: Input) => ({ catalogId: id(catalogId) })

/** An amount that wasn't told is nothing, never zero. */
function amount(value: unknown): number | null {
  // In JavaScript a blank string converts to 0, which would turn an untold stock into a sold-out
  // one. Blank strings, null and booleans therefore become NaN and end as null, while a real 0
  // stays 0.
  const isTold = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
  const number = isTold ? numberFrom(value) : Number.NaN
  return Number.isFinite(number) ? number : null
}

const runMetaStoreSetupWizardR19: Operation = async (given, adapters) => {
  const accountRef = id(recordOf(given).accountRef)
  if (!accountRef) return invalid('A connected account is required to start setup.')
  if (!isConfirmed(given)) {
    return unconfirmed('Confirm before connecting the catalogue, Pixel and Conversions API.')
  }
  const steps = ['connect-account', 'choose-catalogue', 'install-pixel', 'enable-capi']
  // The steps are fixed here in their order; the caller only chooses the account.
  const request = { accountRef, steps, previewFirst: true, relayOnly: true }
  return call(adapters, 'runMetaStoreSetupWizard', request, 'The guided setup adapter is not available.')
}

/**
 * Typed as unknown so that includes() can be asked about unchecked input without a cast.
 */
const shopChannels: readonly unknown[] = ['facebook_shop', 'instagram_shop', 'whatsapp_catalog']

const publishInventoryToChannelsR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const retailerId = id(input.retailerId)
  const channels = listOf(input.channels)
  if (!retailerId || channels.length === 0) return invalid('A product and one or more channels are required.')
  if (!isConfirmed(given)) return unconfirmed('Confirm before publishing this product.')
  // The confirmation comes first, so an unsupported channel is only reported once the user has
  // agreed. A single unknown channel refuses the whole request, and nothing goes out to the
  // others.
  if (channels.length > 3 || !channels.every((channel) => shopChannels.includes(channel))) {
    return invalid('One of the requested shop channels is not supported.')
  }
  // One request names the operations for both kinds of channel, and asks that each channel be
  // verified by itself.
  const request = {
    retailerId,
    channels,
    product: asSent(input.product),
    whatsappOperation: 'whatsapp.catalog.publish',
    metaOperation: 'catalog.channel.publish',
    requireEachChannelVerified: true,
    confirmed: true,
  }
  const absent = 'One or more shop publishing connections are not verified.'
  return call(adapters, 'publishInventoryToChannels', request, absent)
}

const getCombinedMetaSetupHealthR19: Operation = async (given, adapters) => {
  const requiredLegs = ['meta_capi', 'meta_pixel', 'meta_catalog']
  // The account isn't required here: the reference goes along as id() returns it, and the three
  // legs asked about are fixed.
  const request = { accountRef: id(recordOf(given).accountRef), requiredLegs, includePerLegHealth: true }
  const absent = 'The combined setup health adapter is not verified.'
  return call(adapters, 'readCombinedMetaSetupHealth', request, absent)
}

const getConnectedStoreOutcomesR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const storeRef = id(input.storeRef)
  if (!storeRef) return invalid('A connected store is required.')
  // The metrics can't be chosen by the caller; only the store and the span can.
  const request = { storeRef, ...span(input), metrics: ['orders', 'revenue_trends'], source: 'connected-store' }
  const absent = 'A verified store-outcomes data source is not available.'
  return call(adapters, 'readConnectedStoreOutcomes', request, absent)
}

export const shop = {
  runMetaStoreSetupWizardR19,
  publishInventoryToChannelsR19,
  getCombinedMetaSetupHealthR19,
  getConnectedStoreOutcomesR19,
  manageMetaCatalogProductsR19: leg({
    needs: 'Choose a catalogue and a product action.',
    confirm: 'Confirm before changing a catalogue product.',
    changes: itemChanges,
    operation: ({ action }) => `products.${action}`,
    read: (input) => {
      const { catalogId } = catalogue(input)
      const action = word(input.action, itemActions)
      const productId = id(input.productId)
      // A delete has to say which product it means, while listing or creating can do without an
      // id.
      if (!catalogId || !action || (action === 'delete' && !productId)) return null
      // A product body travels only with create and update. For the other actions it is null, even
      // if the input holds one.
      const product = ['create', 'update'].includes(action) ? (input.product ?? {}) : null
      return { catalogId, productId, product, action }
    },
  }),
  syncMetaCatalogFeedR19: leg({
    needs: 'A catalogue and feed reference are required.',
    confirm: 'Confirm before syncing this product feed.',
    operation: 'feed.upsert',
    read: (input) => {
      const known = { ...catalogue(input), feedRef: text(input.feedRef, 240) }
      const batchSize = numberWithin(input.batchSize, 1, 100, 50)
      // A reference beyond 240 is refused as a whole, since a part of it would name another feed.
      const isReady = known.catalogId && known.feedRef && !tooLong(input.feedRef, 240)
      return isReady ? { ...known, batchSize, perItemResults: true, idempotencyKey: id(input.idempotencyKey) } : null
    },
  }),
  getMetaCatalogSyncDiagnosticsR19: leg({
    needs: 'A catalogue id is required.',
    operation: 'sync.diagnostics',
    read: (input) =>
      catalogue(input).catalogId ? { ...catalogue(input), includeRejectedItems: true, includeLastSync: true } : null,
  }),
  checkMetaProductEligibilityR19: leg({
    needs: 'A catalogue and product list are required.',
    operation: 'products.eligibility',
    // There are three outcomes: null for missing input, the answer of tooLong() for more than 500
    // products, or the parameters. The list isn't cut, because products left out would go
    // unnoticed.
    read: (input) =>
      catalogue(input).catalogId && Array.isArray(input.products)
        ? (tooLong(input.products, 500) ?? { ...catalogue(input), products: input.products })
        : null,
  }),
  syncMetaInventoryChangeR19: leg({
    needs: 'A catalogue and retailer id are required.',
    confirm: 'Confirm before syncing inventory changes.',
    operation: 'inventory.update',
    read: (input) => {
      const known = { ...catalogue(input), retailerId: id(input.retailerId) }
      if (!known.catalogId || !known.retailerId) return null
      const currency = text(input.currency, 3).toUpperCase()
      // An input with quantity 0 and no price gives quantity 0 and price null, so "none left" and
      // "not told" stay apart.
      return { ...known, quantity: amount(input.quantity), price: amount(input.price), currency }
    },
  }),
  manageTypedMetaCatalogItemsR19: leg({
    needs: 'Choose a catalogue, supported item type and action.',
    confirm: 'Confirm before changing this catalogue item.',
    changes: itemChanges,
    // Gives names such as 'typed.hotel.update'. Both parts are held to fixed lists in `read`.
    operation: ({ objectType, action }) => `typed.${objectType}.${action}`,
    read: (input) => {
      const { catalogId } = catalogue(input)
      const objectType = word(input.objectType, itemTypes, 40)
      const action = word(input.action, itemActions)
      const objectId = id(input.objectId)
      if (!catalogId || !objectType || !action || (action === 'delete' && !objectId)) return null
      // Unlike the product operation above, `item` is sent with every action, as an empty record
      // if none was given.
      return { catalogId, objectType, objectId, item: input.item ?? {}, action }
    },
  }),
  syncMetaPromotionsR19: leg({
    needs: 'A catalogue and promotion list are required.',
    confirm: 'Confirm before syncing promotions.',
    operation: 'promotions.sync',
    // Handled like the product list, with a limit of 200.
    read: (input) =>
      catalogue(input).catalogId && Array.isArray(input.promotions)
        ? (tooLong(input.promotions, 200) ?? { ...catalogue(input), promotions: input.promotions })
        : null,
  }),
  syncMetaOrdersAndReturnsR19: leg({
    needs: 'A store and valid order-sync type are required.',
    confirm: 'Confirm before syncing orders or returns.',
    operation: 'store.orders.sync',
    read: (input) => {
      const storeRef = id(input.storeRef)
      // An empty kind means both; a wrong word is refused.
      const kind = word(input.kind || 'both', ['orders', 'returns', 'both'])
      const idempotencyKey = id(input.idempotencyKey)
      // `since` goes on as text and isn't checked for being a date.
      return storeRef && kind ? { storeRef, kind, since: text(input.since, 80), idempotencyKey } : null
    },
  }),
  manageMetaShopCheckoutR19: leg({
    needs: 'Choose a shop and checkout action.',
    confirm: 'Confirm before changing checkout settings.',
    changes: ['enable', 'disable'],
    operation: ({ action }) => `shop.checkout.${action}`,
    read: (input) => {
      const shopRef = id(input.shopRef)
      // 'read' and 'status' are allowed but missing from `changes`, because they leave the
      // checkout as it is.
      const action = word(input.action, ['read', 'enable', 'disable', 'status'])
      return shopRef && action ? { shopRef, settings: input.settings ?? {}, action } : null
    },
  }),
  syncMetaMultiSourceInventoryR19: leg({
    needs: 'A catalogue and stock sources are required.',
    confirm: 'Confirm before syncing warehouse inventory.',
    operation: 'inventory.sources.sync',
    read: (input) => {
      const sources = listOf(input.sources)
      if (!catalogue(input).catalogId || sources.length === 0) return null
      // The counts are to stay separate per source, so the sources are passed on as they are and
      // not added up here.
      return tooLong(sources, 200) ?? { ...catalogue(input), sources, preservePerSourceCounts: true }
    },
  }),
  getMetaCatalogInsightsR19: leg({
    needs: 'A catalogue id is required.',
    operation: 'catalog.insights',
    read: (input) => {
      // Takes the first 30 metrics; an empty list is allowed and sent as such.
      const metrics = listOf(input.metrics).slice(0, 30)
      return catalogue(input).catalogId
        ? { ...catalogue(input), ...span(input), metrics: metrics.map((metric) => text(metric, 80)) }
        : null
    },
  }),
}
