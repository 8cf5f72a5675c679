import kernel from 'bench:kernel'
import * as peers from 'bench:peers'

// run.js calls it once the page has loaded: a kernel may leave the browser no time for that.
Object.assign(globalThis, { measure: () => kernel(peers) })
