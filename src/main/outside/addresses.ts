/** Every outside service that the host talks to. Tests put loopback stand-ins in their place. */
export interface Addresses {
  /** Where a content or update host is reached, by its host name: an origin without a closing slash. */
  originOf(hostName: string): string
  /** Answers GET "/" with the `country` that the question came from. */
  countryEcho: string
  /** Answers GET "/json/" and an IP address with `as`, `org`, `isp` and `countryCode`. Speaks plain HTTP only. */
  ipData: string
  account: AccountService
}

export interface AccountService {
  enabled: boolean
  /** Origin of the account site, which the operator's browser opens. */
  authorizeBase: string
  /** Origin of the account API. */
  apiBase: string
  /** The identifier that the account service gave to the manager. */
  clientId: string
}

const developmentAccount: AccountService = {
  enabled: true,
  authorizeBase: 'https://account.dev.torvex.example',
  apiBase: 'https://api.dev.torvex.example',
  clientId: '64f0c2a19b7d4e3f8a5c6d01',
}

/** Sign-in stays off until the account service knows the packaged manager. */
const packagedAccount: AccountService = {
  enabled: false,
  authorizeBase: 'https://account.torvex.example',
  apiBase: 'https://api.torvex.example',
  clientId: '000000000000000000000000',
}

export function hostAddresses(isPackaged: boolean): Addresses {
  return {
    originOf: hostName => `https://${hostName}`,
    countryEcho: 'https://echo.torvex.example',
    ipData: 'http://ip-data.example',
    account: isPackaged ? packagedAccount : developmentAccount,
  }
}
