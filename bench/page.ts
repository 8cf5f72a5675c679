import kernel from 'bench:kernel'
import * as peers from 'bench:peers'

// run.js waits for it.
Object.assign(globalThis, { measured: kernel(peers) })
