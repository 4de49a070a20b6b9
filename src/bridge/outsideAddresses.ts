/**
 * Every address that the page itself contacts besides the agents. The host, whose own are in
 * `main/outside/addresses.ts`, reads them too, so that none passes for an agent. To point the page at stand-ins, set
 * `outsideAddressOverrides` before it loads.
 */
export const outsideAddresses = {
  /** Relays the traffic with agents in browser mode; at the page's own address unless the build names another. */
  gateway: import.meta.env?.VITE_GATEWAY || (globalThis.location?.origin ?? ''),
  /** The maker's service that tells how it and its content delivery are doing. */
  statusService: 'https://status.torvex.example',
  /** Takes the problem reports of operators. */
  feedbackService: 'https://feedback.torvex.example',
  helpSite: 'https://help.torvex.example',
  changelogFeed: 'https://help.torvex.example/changelog.rss',
  /** Tells the country that the caller is in; browser mode asks it, the host has its own. */
  countryEcho: 'https://echo.torvex.example/',
  /** Takes the place of every content host when it is set. */
  contentOrigin: '',
  /** A GeoJSON file for the globe. */
  countryBorders: 'https://content.torvex.example/maps/countries.geojson',
  /** Where the mods of games have their pages. */
  steamWorkshop: 'https://steamcommunity.com',
  armaWorkshop: 'https://reforger.armaplatform.com',
  /** Webhooks at these two hosts, of which the second is the older one, get messages in Discord's own form. */
  discord: 'https://discord.com',
  discordLegacy: 'https://discordapp.com',
  /** Says how a DayZ server looks from the outside. */
  dayzServerList: 'https://servers.torvex.example',
  ...globalThis.outsideAddressOverrides,
}

declare global {
  var outsideAddressOverrides: Partial<Record<string, string>> | undefined
}
