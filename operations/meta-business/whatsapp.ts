/*
 * Describes the WhatsApp actions as a table of legs, each pairing its messages and an adapter
 * operation with a read function. A read function turns raw input into the payload, or gives null
 * when something required is absent, or a finished refusal when a value is present but
 * unacceptable. Small helpers supply the shared fields and the check that none of the required
 * ones is empty. The contract, the error wording and the specification check stand beside the
 * table and don't use legs.
 */
import { numberWithin } from '#operations/kit/read'
import {
  call,
  cursorFrom,
  type Input,
  id,
  invalid,
  legTo,
  mapError,
  type Operation,
  type Result,
  ready,
  secureAddress,
  span,
  text,
  tooLong,
  word,
} from '#operations/meta-business/frame'
import { listOf, recordOf } from '#rules/record'

const leg = legTo('whatsapp')

/** All of them, or nothing when one is missing. */
const all = <Fields extends object>(fields: Fields): Fields | null =>
  Object.values(fields).some((value) => value === '' || value === undefined) ? null : fields

/**
 * These give one-field objects rather than bare values, so the same call can be spread into the
 * check by all and into the payload under the right name.
 */
const phone = ({ phoneNumberId }: Input) => ({ phoneNumberId: id(phoneNumberId) })
const account = ({ wabaId }: Input) => ({ wabaId: id(wabaId) })
const recipient = ({ to }: Input) => ({ to: text(to, 80) })

/** For an action that names what it is about: without that, the wrong thing could go. */
const withTarget = (action: string | undefined, actions: readonly string[], target: string) =>
  action && !(actions.includes(action) && !target) ? action : undefined

/**
 * Used twice: to refuse an overlong field before an update, and as the limits when profileFrom
 * reads the same fields. One change here keeps both in step.
 */
const profileLimits = Object.entries({ about: 512, address: 512, description: 2048, email: 512 })

/**
 * Holds only fields that were given, so an update doesn't mention the others: { about: 'Hi',
 * email: null } gives about and no email key.
 */
function profileFrom(given: unknown): Input {
  const profile = recordOf(given)
  const told = profileLimits.flatMap(([name, most]) =>
    (profile[name] ?? null) === null ? [] : [[name, text(profile[name], most)]],
  )
  // The first ten entries are taken before unusable ones drop out, so with twelve given the last
  // two are gone even if an earlier one is refused.
  const websites = listOf(profile.websites).slice(0, 10).map(secureAddress).filter(Boolean)
  // An empty list of websites is kept as an empty list; absent or null websites leave the key out
  // altogether.
  return { ...Object.fromEntries(told), ...((profile.websites ?? null) !== null && { websites }) }
}

export function defineWhatsAppLegContractR19(): Result {
  return ready('contract-ready', {
    service: 'whatsapp',
    baseHost: 'graph.facebook.com',
    authentication: 'worker-bearer',
    permission: 'whatsapp_business_management',
    credentialStorage: 'Worker KV',
    appReceivesCredential: false,
    callsVia: 'relay',
  })
}

export function mapWhatsAppConnectorErrorR19(error?: unknown): Result {
  return mapError(error, {
    busy: 'WhatsApp is busy. Try again shortly.',
    permission: 'The WhatsApp connection does not have permission for that action.',
  })
}

const buildWhatsAppOpenApiLegContractR19: Operation = async (given, adapters) => {
  const specRef = text(recordOf(given).specRef, 240)
  if (!specRef) return invalid('An approved OpenAPI specification reference is required.')
  // The demands are constants, and specRef is the only thing read from the caller, so no input can
  // switch apply or executeWorkerGeneration on.
  const demands = {
    buildTarget: 'Worker-only-operation-table',
    appTableMustMatchWorker: true,
    noAppCredentials: true,
    requirePermissionDescriptions: true,
    draftOnly: true,
    apply: false,
    executeWorkerGeneration: false,
  }
  const absent = 'The WhatsApp OpenAPI specification and Worker generator are not verified.'
  return call(adapters, 'validateWhatsAppOpenApiSpec', { specRef, ...demands }, absent)
}

/**
 * Where a leg both reads and changes, its changes list names the actions that alter something. A
 * new action of that kind belongs there as well as in the word list inside read, or the two
 * disagree.
 */
export const whatsapp = {
  buildWhatsAppOpenApiLegContractR19,
  sendWhatsAppTextR19: leg({
    needs: 'A business phone id, recipient and message are required.',
    confirm: 'Confirm before sending this message.',
    operation: 'sendTextMessage',
    // The length is judged on the raw input before a payload exists, so an overlong message comes
    // back as a refusal and not as a shortened message.
    read: (input) =>
      tooLong(input.text, 4000) ?? all({ ...phone(input), ...recipient(input), text: text(input.text, 4000) }),
  }),
  sendWhatsAppMediaR19: leg({
    needs: 'Choose a recipient and a supported media type.',
    confirm: 'Confirm before sending this media.',
    operation: 'sendMediaMessage',
    read: (input) => {
      const mediaType = word(input.mediaType, ['audio', 'document', 'image', 'video'])
      // A media type outside the list arrives as undefined, which all treats like an empty field,
      // so the result is null.
      const known = all({ ...phone(input), ...recipient(input), mediaType })
      if (!known) return null
      const link = secureAddress(input.link) || null
      const mediaId = id(input.mediaId) || null
      if (!link && !mediaId) return invalid('Provide a secure media link or a media id.')
      // Reached with a bad link only when a media id came along too. Refusing here keeps the link
      // from being dropped silently in favour of the id; a bad link alone already stopped at the
      // check above.
      if (input.link && !link) return invalid('Media links must use HTTPS.')
      return tooLong(input.caption, 1000) ?? { ...known, link, mediaId, caption: text(input.caption) }
    },
  }),
  sendWhatsAppTemplateR19: leg({
    needs: 'A recipient, template and language are required.',
    confirm: 'Confirm before sending this template.',
    operation: 'sendTemplateMessage',
    read: (input) => {
      const { templateName, language, components } = input
      const known = {
        ...phone(input),
        ...recipient(input),
        templateName: id(templateName),
        language: text(language),
      }
      // Components stay outside the check because a template may have none; an absent value
      // becomes an empty list.
      return all(known) && { ...known, components: components ?? [] }
    },
  }),
  markWhatsAppMessageReadR19: leg({
    needs: 'A phone id and message id are required.',
    confirm: 'Confirm before marking this message as read.',
    operation: 'markMessageRead',
    read: (input) => all({ ...phone(input), messageId: id(input.messageId) }),
  }),
  readWhatsAppMessageHistoryR19: leg({
    needs: 'A business account id is required.',
    operation: 'readMessageHistory',
    read: (input) => {
      const page = { cursor: cursorFrom(input.cursor), limit: numberWithin(input.limit, 1, 100, 50) }
      // The page settings aren't part of the check, since a first page has no cursor yet. Only the
      // account is required.
      return all(account(input)) && { ...account(input), ...page, includeDeliveryStatus: true }
    },
  }),
  manageWhatsAppTemplatesR19: leg({
    needs: 'Choose a business account and a valid template action.',
    confirm: 'Confirm before changing a message template.',
    changes: ['create', 'delete'],
    operation: 'manageMessageTemplates',
    read: (input) => {
      const templateId = id(input.templateId)
      // A delete without a template id loses its action here, so the check below gives null. List
      // and create pass without an id.
      const action = withTarget(word(input.action, ['list', 'create', 'delete']), ['delete'], templateId)
      // The template travels only with create; one sent along with list or delete is replaced by
      // null.
      const template = action === 'create' ? (input.template ?? {}) : null
      return all({ ...account(input), action }) && { ...account(input), action, template, templateId }
    },
  }),
  manageWhatsAppPhoneNumbersR19: leg({
    needs: 'Choose a business account and a valid phone-number action.',
    confirm: 'Confirm before changing a business phone number.',
    changes: ['register', 'deregister', 'verify'],
    operation: 'managePhoneNumbers',
    read: (input) => {
      const phoneNumberId = id(input.phoneNumberId)
      const actions = ['list', 'register', 'deregister', 'verify']
      const action = withTarget(word(input.action, actions), ['deregister'], phoneNumberId)
      // The phone number id stays out of this check because list has none to name; withTarget has
      // already held back a deregister without it.
      return (
        all({ ...account(input), action }) && { ...account(input), action, phoneNumberId, pin: text(input.pin, 12) }
      )
    },
  }),
  manageWhatsAppBusinessProfileR19: leg({
    needs: 'Choose a phone number and read or update.',
    confirm: 'Confirm before changing the business profile.',
    changes: ['update'],
    operation: 'manageBusinessProfile',
    asRead: ({ action }) => action === 'update',
    read: (input) => {
      const known = all({ ...phone(input), action: word(input.action, ['read', 'update']) })
      // A read ends here with a null profile, whatever profile came with it. If a required field
      // was missing, known is null and is returned as it is.
      if (known?.action !== 'update') return known && { ...known, profile: null }
      const told = recordOf(input.profile)
      // The first overlong field settles the answer: an about text of 600 characters exceeds 512,
      // and the update is refused before profileFrom applies the same limits.
      const refusal = profileLimits.map(([name, most]) => tooLong(told[name], most)).find(Boolean)
      return refusal ?? { ...known, profile: profileFrom(told) }
    },
  }),
  manageWhatsAppWebhookSubscriptionsR19: leg({
    needs: 'Choose a business account and a subscription action.',
    confirm: 'Confirm before changing webhook subscriptions.',
    changes: ['subscribe', 'unsubscribe'],
    operation: 'manageWebhookSubscriptions',
    read: (input) => {
      const known = all({ ...account(input), action: word(input.action, ['read', 'subscribe', 'unsubscribe']) })
      // At most 100 fields are passed on. The list may be empty, as it isn't among the required
      // values.
      const fields = listOf(input.fields).slice(0, 100)
      return known && { ...known, fields: fields.map((field) => text(field, 100)) }
    },
  }),
  manageWhatsAppQrCodesR19: leg({
    needs: 'Choose a phone number and a QR-code action.',
    confirm: 'Confirm before changing a QR code.',
    changes: ['create', 'delete'],
    operation: 'manageMessageQrCodes',
    read: (input) => {
      const qrCodeId = id(input.qrCodeId)
      const action = withTarget(word(input.action, ['list', 'create', 'delete']), ['delete'], qrCodeId)
      const prefilledMessage = text(input.prefilledMessage)
      // The required values come first: if one is missing the result is null, and the length of
      // the prefilled message is judged only after that.
      return (
        all({ ...phone(input), action }) &&
        (tooLong(input.prefilledMessage, 1000) ?? { ...phone(input), action, qrCodeId, prefilledMessage })
      )
    },
  }),
  readWhatsAppComplianceStatusR19: leg({
    needs: 'A business account id is required.',
    operation: 'readComplianceStatus',
    read: (input) => all(account(input)),
  }),
  readWhatsAppActivityLogR19: leg({
    needs: 'A business account id is required.',
    operation: 'readActivityLog',
    read: (input) => all(account(input)) && { ...account(input), ...span(input), cursor: cursorFrom(input.cursor) },
  }),
  manageWhatsAppAutomationSettingsR19: leg({
    needs: 'Choose a business account and read or update.',
    confirm: 'Confirm before changing conversational automation.',
    changes: ['update'],
    operation: 'manageAutomationSettings',
    read: (input) => {
      const known = all({ ...account(input), action: word(input.action, ['read', 'update']) })
      // Settings go out only with an update, so a read carries null even if the caller supplied
      // some.
      return known && { ...known, settings: known.action === 'update' ? (input.settings ?? {}) : null }
    },
  }),
  sendWhatsAppOrderStatusR19: leg({
    needs: 'An order, status, recipient and approved template are required.',
    confirm: 'Confirm before sending this order update.',
    operation: 'sendOrderStatusTemplate',
    read: (input) => {
      const { orderId, status, templateName, language, components } = input
      // A status other than created, shipped or delivered becomes undefined, and the check on the
      // next line then turns the whole order into null.
      const order = { orderId: id(orderId), status: word(status, ['created', 'shipped', 'delivered']) }
      const known = all({ ...order, ...phone(input), ...recipient(input), templateName: id(templateName) })
      return known && { ...known, language: text(language, 40), components: components ?? [] }
    },
  }),
}
