import type { DevTools } from './devtools'

/** The browser verifies certificates itself; whatever it refuses is put to `accept`. */
export async function judgeCertificates(
  devtools: DevTools,
  accept: (host: string, port: number) => boolean | Promise<boolean>,
) {
  devtools.on('Security.certificateError', async ({ eventId, requestURL }) => {
    const { hostname, port } = new URL(requestURL)
    const host = hostname.replace(/^\[|\]$/g, '') // of an IPv6 address
    let accepted = false
    try {
      accepted = await accept(host, Number(port) || 443)
    } catch (cause) {
      console.warn('[Shell] A certificate could not be checked:', cause)
    }
    const action = accepted ? 'continue' : 'cancel'
    devtools.send('Security.handleCertificateError', { eventId, action }).catch(() => {})
  })
  await devtools.send('Security.enable')
  await devtools.send('Security.setOverrideCertificateErrors', { override: true })
}
