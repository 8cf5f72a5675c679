/** The addresses of the maker's services. The domain is a reserved example: a deployment puts its own here. */
export const CLOUD_DOMAIN = 'tallvine.example'

export const WEBSITE_ORIGIN = `https://${CLOUD_DOMAIN}`
export const WEBSITE_ORIGINS: readonly string[] = [
  WEBSITE_ORIGIN,
  `https://www.${CLOUD_DOMAIN}`,
  `http://${CLOUD_DOMAIN}`,
  `http://www.${CLOUD_DOMAIN}`,
]

/** The update feed, and the page where an update can be downloaded by hand. */
export const DEFAULT_UPDATE_URL = `${WEBSITE_ORIGIN}/desktop/latest.json`
export const DEFAULT_DOWNLOAD_PAGE = `${WEBSITE_ORIGIN}/download`

/** The cloud that accounts sign in to, unless the core service names another. */
export const CLOUD_API_ORIGIN = `https://api.${CLOUD_DOMAIN}`

/** The web application, where shared and team projects open in a browser. */
export const WEB_APP_HOST = `app.${CLOUD_DOMAIN}`
export const WEB_APP_ORIGIN = `https://${WEB_APP_HOST}`

/** Where the pictures of the open-hardware catalog lie, unless the environment names another place. */
export const DEFAULT_CATALOG_PUBLIC_ORIGIN = `https://images.${CLOUD_DOMAIN}`

export const DOWNLOAD_HOST = `downloads.${CLOUD_DOMAIN}`
export const WIREWRIGHT_MANIFEST_URL = `https://${DOWNLOAD_HOST}/wirewright/wirewright-latest/manifest.json`
/** Names the speech model that the core service downloads, and its digest. */
export const SPEECH_MODEL_MANIFEST_URL = `https://${DOWNLOAD_HOST}/speech/manifest.json`

/** The transcription service of a speech key that comes without an address. */
export const DEFAULT_TRANSCRIPTION_URL = 'https://api.openai.com/v1'

/** The repository whose releases hold the CAD runtime. */
export const CAD_RUNTIME_REPOSITORY = `https://code.${CLOUD_DOMAIN}/tallvine/cad-runtime`

/** Under which terms the footprints may be used that come with the application. */
export const KICAD_LIBRARY_LICENSE_URL = 'https://www.kicad.org/libraries/license/'

/** Where the board house that prints in colors explains how to design for it. */
export const COLOR_SILKSCREEN_HELP_URL = 'https://jlcpcb.com/help'

/** The web dashboard that belongs to a cloud API. In development the API runs on port 4000 or on this computer. */
export function dashboardUrlFor(apiOrigin: string): string {
  if (!URL.canParse(apiOrigin)) return `${WEB_APP_ORIGIN}/dashboard`
  const { protocol, hostname, port } = new URL(apiOrigin)
  if (port === '4000') return `${protocol}//${hostname}:5173/dashboard`
  if (hostname === 'localhost' || hostname === '127.0.0.1') return `http://${hostname}:5173/dashboard`
  return `${protocol}//${hostname.replace(/^api\./, 'app.')}${port && `:${port}`}/dashboard`
}
