// The one release of the CAD runtime that this application downloads: a deployment pins what it publishes.
const CAD_FREECAD_COMMIT = '0000000000000000000000000000000000000000'
const CAD_BRIDGE_COMMIT = '0000000000000000000000000000000000000000'

export const CAD_RELEASE = `cad-runtime-v1-${CAD_FREECAD_COMMIT.slice(0, 7)}-${CAD_BRIDGE_COMMIT.slice(0, 7)}`
