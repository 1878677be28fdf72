/*
 * Runs operations of many connectors against prepared answers and checks both the request that
 * goes out and the text that comes back. The table covers the plain cases: tried runs the call,
 * formatResult of the matching module turns the result into lines, and these must match to the
 * letter. The tests after it cover what doesn't fit a row, such as uploads, refusals and the order
 * of results. Answers are keyed by method and path, so an operation that asks twice needs an entry
 * for each request.
 */
import { expect, test } from 'vitest'
import { moduleWith } from '#connectors/operation-tables'
import { Refused } from '../service'
import { type Answers, tried } from '../tried.fixture'

/** With each operation: what it is asked with, what the service answers, and the lines that the user reads. */
const rows: [call: string, params: object, answers: Answers, lines: string, sent?: unknown][] = [
  [
    'readwise.listHighlights',
    { bookId: '4' },
    { 'GET /api/v2/highlights/': { results: [{ id: 7, text: 'Ice floats', note: '' }] } },
    '• Ice floats — ID 7',
  ],
  [
    'readwise.createHighlight',
    { text: 'Ice floats', title: 'Lakes' },
    { 'POST /api/v2/highlights/': [[{ id: 4, title: 'Lakes', modified_highlights: [7] }]] },
    '{\n  "title": "Lakes",\n  "id": 7,\n  "text": "Ice floats"\n}',
    { highlights: [{ text: 'Ice floats', title: 'Lakes' }] },
  ],
  [
    'hubspot.searchCrmObjects',
    { objectType: 'Contact', query: 'lee' },
    {
      'POST /crm/v3/objects/contacts/search': {
        results: [{ id: '9', properties: { firstname: 'Ann', lastname: 'Lee', email: 'ann@lake.example' } }],
      },
    },
    '• Ann Lee — ann@lake.example — ID 9',
  ],
  [
    'hubspot.updateCrmObject',
    { objectType: 'deals', id: 5, properties: '{"amount":"20"}' },
    { 'PATCH /crm/v3/objects/deals/5': { id: '5', properties: { amount: '20', dealname: null } } },
    '{\n  "id": "5",\n  "amount": "20"\n}',
    { properties: { amount: '20' } },
  ],
  [
    'shopify.listOrders',
    {},
    {
      'GET /admin/api/2025-07/orders.json': {
        orders: [
          {
            id: 3,
            name: '#1001',
            total_price: '12.00',
            currency: 'EUR',
            financial_status: 'paid',
            created_at: '2026-12-01T10:00:00Z',
          },
        ],
      },
    },
    '• #1001 — 12.00 EUR — paid — 2026-12-01 — ID 3',
  ],
  [
    'shopify.createProduct',
    { title: 'Skates' },
    { 'POST /admin/api/2025-07/products.json': { product: { id: 8, title: 'Skates', status: 'draft' } } },
    '{\n  "title": "Skates",\n  "status": "draft",\n  "id": 8\n}',
    { product: { title: 'Skates', status: 'draft' } },
  ],
  [
    'box.searchFiles',
    { query: 'plan' },
    {
      'GET /2.0/search': {
        entries: [
          {
            ...{ id: '6', type: 'file', name: 'plan.pdf', size: 12 },
            path_collection: { entries: [{ name: 'All Files' }, { name: 'Roof' }] },
          },
        ],
      },
    },
    '• plan.pdf — file, ID 6, 12 bytes, in All Files/Roof',
  ],
  [
    'box.shareFile',
    { fileId: '6' },
    { 'PUT /2.0/files/6': { name: 'plan.pdf', shared_link: { url: 'https://box.example/s/1' } } },
    '{\n  "name": "plan.pdf",\n  "url": "https://box.example/s/1"\n}',
    { shared_link: {} },
  ],
  [
    'figma.listComments',
    { key: 'https://www.figma.com/design/AbC123/Lakes?node-id=0-1' },
    {
      'GET /v1/files/AbC123/comments': {
        comments: [
          { id: '1', message: 'Too blue', user: { handle: 'Ann' } },
          { id: '2', message: 'Done', resolved_at: '2026-12-01' },
        ],
      },
    },
    '• Too blue — Ann — ID 1',
  ],
  [
    'figma.exportImage',
    { key: 'AbC123', nodeId: '1:2' },
    { 'GET /v1/images/AbC123': { images: { '1:2': 'https://figma.example/1.png' } } },
    '{\n  "url": "https://figma.example/1.png"\n}',
  ],
  [
    'gumroad.listProducts',
    {},
    {
      'GET /v2/products': {
        success: true,
        products: [{ id: 'p1', name: 'Skating', formatted_price: '$9', published: true }],
      },
    },
    '• Skating — $9 — on sale — ID p1',
  ],
  [
    'klaviyo.searchProfiles',
    { email: 'ann@lake.example' },
    {
      'GET /api/profiles': {
        data: [{ id: 'k1', attributes: { first_name: 'Ann', last_name: null, email: 'ann@lake.example' } }],
      },
    },
    '• Ann — ann@lake.example — ID k1',
  ],
  [
    'klaviyo.cancelCampaignSend',
    { campaignId: 'c1' },
    { 'PATCH /api/campaign-send-jobs/c1': { status: 204 } },
    '{\n  "cancelled": "c1"\n}',
    { data: { type: 'campaign-send-job', id: 'c1', attributes: { action: 'cancel' } } },
  ],
  [
    'printify.listProducts',
    {},
    {
      'GET /v1/shops.json': [[{ id: 11, title: 'Lakes' }]],
      'GET /v1/shops/11/products.json': { data: [{ id: 'p', title: 'Mug', visible: true }] },
    },
    '• Mug — ID p',
  ],
  [
    'ghl.searchContacts',
    { query: 'lee' },
    { 'GET /contacts/': { contacts: [{ id: 'g1', firstName: 'Ann', lastName: 'Lee', email: 'ann@lake.example' }] } },
    '• Ann Lee — ann@lake.example — ID g1',
  ],
  [
    'metaads.listCampaigns',
    { adAccountId: '12' },
    { 'GET /v23.0/act_12/campaigns': { data: [{ id: '5', name: 'Ice', effective_status: 'PAUSED' }] } },
    '• Ice — paused — ID 5',
  ],
  [
    'zoom.createMeeting',
    { title: 'Ice', startTime: '2027-01-04T10:00:00', duration: '30' },
    { 'POST /v2/users/me/meetings': { id: 88, topic: 'Ice', join_url: 'https://zoom.example/j/88' } },
    '{\n  "title": "Ice",\n  "url": "https://zoom.example/j/88",\n  "id": 88\n}',
    { topic: 'Ice', start_time: '2027-01-04T10:00:00', type: 2, duration: 30 },
  ],
  [
    'canva.createExport',
    { designId: 'd1' },
    {
      'POST /rest/v1/exports': { job: { id: 'e1', status: 'in_progress' } },
      'GET /rest/v1/exports/e1': { job: { id: 'e1', status: 'success', urls: ['https://canva.example/1.pdf'] } },
    },
    '{\n  "urls": [\n    "https://canva.example/1.pdf"\n  ]\n}',
  ],
  [
    'canva.createDesignFromBrandTemplate',
    { brandTemplateId: 'b1', title: 'Ice', data: '{"WHO":{"type":"text","text":"Ann"}}' },
    {
      'POST /rest/v1/autofills': {
        job: {
          id: 'j1',
          status: 'success',
          result: { design: { id: 'd1', title: 'Ice', url: 'https://canva.example/d1' } },
        },
      },
    },
    '{\n  "title": "Ice",\n  "url": "https://canva.example/d1",\n  "id": "d1"\n}',
    { brand_template_id: 'b1', title: 'Ice', data: { WHO: { type: 'text', text: 'Ann' } } },
  ],
  [
    'firecrawl.scrapePage',
    { url: 'https://lake.example' },
    { 'POST /v2/scrape': { success: true, data: { markdown: '# Lakes' } } },
    '# Lakes',
    { url: 'https://lake.example', formats: ['markdown'] },
  ],
]

// Each row is spread over the parameters, and its name and params form the title of the test. Rows
// without a fifth entry leave sent undefined and check only the text.
test.each(rows)('%s %j', async (call, params, answers, lines, sent) => {
  const [service = '', op = ''] = call.split('.')
  // The params are copied, so that an operation that changes them can't alter the table. The
  // undefined stands where an upload has its file. Every row gets the shop, though only the
  // Shopify ones are checked for it; its capital letters, scheme and closing slash make shopOf do
  // its work.
  const { result, asked } = await tried(call, { ...params }, answers, undefined, {
    shop: 'https://Lakes.myshopify.com/',
  })
  // The comparison is exact, including the order of fields in the JSON: in shopify.createProduct
  // the id must come after title and status. It also proves what is left out, such as the comment
  // with a resolved_at in figma.listComments.
  expect(moduleWith(service, op)!.formatResult(service, op, result)).toBe(lines)
  // Only the last request is compared. An autofill at Canva that succeeds at once ends with its
  // POST, so its body can be checked, whereas the export there ends with a GET for the job and its
  // row names no body.
  if (sent) expect(asked.at(-1)?.body).toEqual(sent)
  if (service === 'shopify') expect(asked.at(-1)?.who).toBe('lakes.myshopify.com')
})

test('a file goes to Box whole, under whatever name', async () => {
  // The file's own name differs from the one asked for, so the test shows which of the two is
  // sent.
  const file = { name: 'x', type: 'text/plain', bytes: Buffer.from('Ice') }
  const answers = { 'POST /api/2.0/files/content': { entries: [{ id: '6', name: 'é.txt' }] } }
  const { result, asked } = await tried('box.uploadFile', { name: 'é.txt' }, answers, file)
  // The answer holds no link, so webViewLink has to be built from the id.
  expect(result).toEqual({ id: '6', name: 'é.txt', webViewLink: 'https://app.box.com/file/6' })
  // Box wants the attributes before the content of the file. The pattern therefore asks for the
  // JSON part first, with the é unescaped and the root folder "0" as parent, then for any headers,
  // a blank line, the bytes "Ice" and the next boundary.
  expect(asked[0]!.text).toMatch(
    /name="attributes"\r\n\r\n\{"name":"é.txt","parent":\{"id":"0"\}\}\r\n[\s\S]*\r\n\r\nIce\r\n--/,
  )
})

test('a shop that is typed leads to no other host', async () => {
  // The "#" would turn the ending .myshopify.com into a fragment and leave evil.example as the
  // host. No answers are prepared, since no request should get that far.
  const elsewhere = tried('shopify.listProducts', {}, {}, undefined, { shop: 'evil.example#' })
  await expect(elsewhere).rejects.toEqual(new Refused('blocked_host'))
})

test('a “no” of Gumroad is no success, though its status says so', async () => {
  // Nothing but the success field in the body tells that Gumroad refused.
  const answers = { 'PUT /v2/products/p1/disable': { success: false, message: 'The product was not found.' } }
  // toThrow with a string looks for it within the message, so this fixes the code of the refusal
  // but not the rest of its wording.
  await expect(tried('gumroad.disableProduct', { productId: 'p1' }, answers)).rejects.toThrow('provider_refused')
})

test('only files of the kind that is wanted are looked for at Box', async () => {
  // The answer is empty because only the request matters here. The endings are typed untidily on
  // purpose, with a dot, capitals and a space.
  const { asked } = await tried(
    'box.searchFiles',
    { query: 'roof', file_extensions: '.PDF, docx' },
    { 'GET /2.0/search': {} },
  )
  // ".PDF, docx" must arrive as "pdf,docx", and type must be "file" though nobody asked for it.
  // toMatchObject lets the request carry other fields besides these.
  expect(asked[0]!.query).toMatchObject({ query: 'roof', file_extensions: 'pdf,docx', type: 'file' })
})

test('what others have put among the user’s own things in Box comes last, with its owner', async () => {
  // Two folders share a name and differ in owner. The id of each folder is also that of its owner,
  // which keeps the expectations below short.
  const entries = ['1', '2'].map((id) => ({
    id,
    type: 'folder',
    name: 'Taxes',
    owned_by: { id, login: `${id}@lake.example` },
  }))
  // The user is "2", so the folder "1" belongs to someone else. Box gives that one first, so the
  // order expected below can't come about by chance. Without a folder in the call, the root "0" is
  // listed.
  const answers = { 'GET /2.0/folders/0/items': { entries }, 'GET /2.0/users/me': { id: '2' } }
  const { result } = await tried('box.listFolder', {}, answers)
  expect(result).toMatchObject({ files: [{ id: '2' }, { id: '1', owner: '1@lake.example' }] })
  // toMatchObject would overlook an extra owner on the user's own folder, so the whole result is
  // searched for that login.
  expect(JSON.stringify(result)).not.toContain('2@lake')
})
