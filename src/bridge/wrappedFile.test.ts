/*
 * Checks that exactly the agent's file comes out of a body, whether it was sent bare or as a
 * multipart part. `unwrap` joins the two steps as a reader of a whole body would: `findWrapping`
 * gives the start and the closing line, then `countTrailing` says how much to cut off the end.
 */
import { expect, it } from 'vitest'
import { countTrailing, findWrapping } from './wrappedFile'

const bytesOf = (text: string) => new TextEncoder().encode(text)

/** What is taken out of a body. */
function unwrap(type: string, body: string) {
  const bytes = bytesOf(body)
  const wrapping = findWrapping(type, bytes)
  if (!wrapping) return body
  // `countTrailing` expects bytes that begin with the file, so the headers have to be gone before
  // it looks for the end.
  const rest = bytes.subarray(wrapping.start)
  return new TextDecoder().decode(rest.subarray(0, rest.length - countTrailing(wrapping, rest)))
}

/**
 * The line break before the closing marker belongs to the ending, not to the content.
 */
const part = (content: string, end = '\r\n--XYZ--') =>
  `--XYZ\r\nContent-Disposition: form-data; name="file"\r\n\r\n${content}${end}`
const FORM = 'multipart/form-data; boundary=XYZ'

// With bare line feeds in the headers, the closing is '\n--XYZ--', so a carriage return before it
// stays in the file. The last closing counts, which keeps a nested body whole. In the last row the
// status text starts at 0 and the closing at 18, so it is content and no reply.
it.each([
  ['a plain file', '', 'a\r\n\r\nb', 'a\r\n\r\nb'],
  ['a script that begins with a comment', 'application/octet-stream', '-- lua\nx=1\n\ny', '-- lua\nx=1\n\ny'],
  ['a file that speaks of headers', '', 'Content-Disposition: x\n\n1', 'Content-Disposition: x\n\n1'],
  ['one part', FORM, part('content'), 'content'],
  ['a boundary with more after it', 'multipart/mixed; boundary="XYZ"; charset=x', part('content'), 'content'],
  ['no type', '', part('content'), 'content'],
  ['line breaks of another system', FORM, '--XYZ\nContent-Type: x\n\na\r\n--XYZ--', 'a\r'],
  ['a file that is such a body itself', FORM, part(part('inner')), part('inner')],
  ['a reply in place of the closing line', FORM, part('a', '{"status":"ok"}'), 'a'],
  ['no end', FORM, part('{"status" is a word', ''), '{"status" is a word'],
  ['an empty file', FORM, part(''), ''],
  ['an ending after the closing line', FORM, part('a', '\r\n--XYZ--\r\n'), 'a'],
  ['a reply after the closing line', FORM, part('a', '\r\n--XYZ--{"status":"ok"}'), 'a'],
  ['a file that reads like a refusal', FORM, part('{"status":"error"}'), '{"status":"error"}'],
])('takes the file out of %s', (_, type, body, file) => expect(unwrap(type, body)).toBe(file))

it('says what keeps a body from being read', () => {
  expect(() => findWrapping('multipart/form-data', bytesOf('x'))).toThrow('multipart boundary')
  expect(() => findWrapping(FORM, bytesOf('--XYZ\r\nContent-Type: x'))).toThrow('content start')
})

// Here the refusal comes in place of the closing line or after it. Either way it starts behind the
// last closing found, so it is read as the agent's reply and throws.
it.each(['', '\r\n--XYZ--'])('takes no part of a file for the whole one, with %j at its end', end => {
  const body = part('a', `${end}{"status":"error","error":"file-error","details":"Locked"}`)
  expect(() => unwrap(FORM, body)).toThrow('[file-error] Locked')
})
