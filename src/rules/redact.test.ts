/*
 * Holds `secretName129` to whole words of a name, cut at humps and separators.
 */
import { expect, test } from 'vitest'
import { secretName129 } from '#rules/redact'

// `APIKey` has no small letter before its `K`, so it stays whole and matches `apikey`.
test.each(
  'apiKey authToken api_key mySecret x-api-key PRIVATE_KEY privateKey APIKey client.secret bearerToken'.split(' '),
)('%s names a credential', (name) => {
  expect(secretName129(name)).toBe(true)
})

// `apiKey2` gives `api` and `key2`, neither of them listed.
test.each('monkey author credentials Authorization tokenizer pass_word apiKey2 constructor'.split(' '))(
  '%s names none',
  (name) => {
    expect(secretName129(name)).toBe(false)
  },
)
