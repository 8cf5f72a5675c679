// run.js puts the chosen kernel and its peers in their place.
declare module 'bench:kernel' {
  export default function kernel(peers: import('./compare.ts').Peers): Promise<void>
}
declare module 'bench:peers' {}
