import type { SVGProps } from 'react'

/** The product's mark: a vine of three vias. */
export const TallvineLogo = () => (
  <svg
    viewBox="0 0 24 24"
    width={22}
    height={22}
    fill="none"
    stroke="currentColor"
    strokeWidth={2}
    strokeLinecap="round"
    strokeLinejoin="round"
    className="flex-none text-accent"
    aria-hidden
  >
    <path d="M12 21.5V6M12 17l-4.2-4.2M12 13.2l4.2-4.2" />
    <circle cx={12} cy={4} r={2} />
    <circle cx={6.4} cy={11.4} r={2} />
    <circle cx={17.6} cy={7.6} r={2} />
  </svg>
)

/** The mark with the product's name, at the left end of the window's bar. */
export const Brand = () => (
  <>
    <TallvineLogo />
    <span className="max-[1100.01px]:sr-only">Tallvine</span>
  </>
)

/** A board with three traces, for headings and empty screens. */
export const CircuitLogo = (props: SVGProps<SVGSVGElement>) => (
  <svg
    viewBox="0 0 52 52"
    width={52}
    height={52}
    fill="none"
    stroke="currentColor"
    strokeWidth={1.5}
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden
    {...props}
  >
    <rect x={8} y={8} width={36} height={36} rx={7} />
    <path d="M8 20h7l6 6M44 17h-8l-5 5M27 44v-7l5-5" />
    <g fill="currentColor" stroke="none">
      <circle cx={22} cy={27} r={2.5} />
      <circle cx={30} cy={23} r={2.5} />
      <circle cx={33} cy={31} r={2.5} />
    </g>
  </svg>
)

/** A board with its mounting holes, for drawings that aren't there yet. */
export const BoardOutline = () => (
  <svg
    viewBox="0 0 40 30"
    width={40}
    height={30}
    fill="none"
    stroke="currentColor"
    strokeWidth={1.5}
    strokeLinejoin="round"
    aria-hidden
  >
    <path d="M4 1.5h12v4h8v-4h12a2.5 2.5 0 0 1 2.5 2.5v22a2.5 2.5 0 0 1-2.5 2.5H4A2.5 2.5 0 0 1 1.5 26V4A2.5 2.5 0 0 1 4 1.5Z" />
    <circle cx={6.5} cy={6.5} r={1.75} />
    <circle cx={33.5} cy={6.5} r={1.75} />
    <circle cx={6.5} cy={23.5} r={1.75} />
    <circle cx={33.5} cy={23.5} r={1.75} />
  </svg>
)
