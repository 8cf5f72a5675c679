/*
 * Offers the manufacturers, shows the prepared instructions for the chosen one and links to its
 * page. It keeps no state: choice, progress, plan and failure come in as props, and a click goes
 * back through onChoose. What it does on its own is to open the address of the plan through the
 * host.
 */
import type { OrderVendorId, OrderVendorPlan, ProjectOrder } from '@orvenix/model/orders'
import type { ComponentProps } from 'react'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { useOff } from '../../kit/focus/use-off.ts'

/**
 * The Record type asks for a text for each vendor id, so a new id doesn't compile without one.
 * Texts of vendors that aren't enabled are never shown, as those are filtered out below.
 */
const VENDOR_COPY: Record<OrderVendorId, string> = {
  jlcpcb: "Upload a fabrication zip and walk through JLCPCB's quote.",
  pcbway: "Upload a fabrication zip and walk through PCBWay's order form.",
  laser: 'Laser-cut boards will land here later.',
  cnc: 'CNC isolation milling will land here later.',
}

interface Props {
  vendors: ProjectOrder['vendors']
  isReady: boolean
  /**
   * Null until a first choice is made; no button is marked as pressed then.
   */
  chosen: OrderVendorId | null
  onChoose: (vendor: OrderVendorId) => void
  isPreparing: boolean
  /** How to order at the chosen one. */
  plan: OrderVendorPlan | undefined
  /**
   * Null while there is nothing to tell. Line breaks in the message are kept on screen.
   */
  failure: string | null
}

export function Manufacturers({ vendors, isReady, chosen, onChoose, isPreparing, plan, failure }: Props) {
  const { host } = useCore()
  // Without a plan the address is undefined and the link at the end is left out. The link depends
  // on the address alone, the list of steps on plan.enabled.
  const { orderUrl } = plan ?? {}
  // The click handler doesn't wait for this promise, so a rejection that isn't caught here would
  // surface as an unhandled one.
  const openPage = async (address: string) => {
    try {
      await host.openExternal(address)
    } catch {
      // The host refuses what is no web page.
    }
  }
  return (
    <section aria-labelledby="manufacturers" className="flex flex-col gap-3">
      <div>
        <h2 id="manufacturers" className="text-lg">
          Choose a manufacturer
        </h2>
        <p className="text-muted">
          This prepares instructions for the manufacturer’s website. Nothing is uploaded or ordered here; no payment is
          made.
        </p>
      </div>
      <div className="grid gap-3 @min-[700px]:grid-cols-2">
        {vendors
          .filter(({ enabled }) => enabled)
          .map(({ id, label }) => (
            <VendorButton
              key={id}
              data-testid={`order-vendor-${id}`}
              aria-pressed={id === chosen}
              disabled={!isReady || isPreparing}
              className={cn('zq-card p-3', !isReady && 'opacity-50')}
              onClick={() => onChoose(id)}
            >
              <b className="font-medium">{label}</b>
              <span className="block text-muted">{VENDOR_COPY[id]}</span>
            </VendorButton>
          ))}
      </div>
      {isPreparing && (
        <p role="status" className="zq-late flex items-center gap-2 text-muted">
          <Spinner aria-hidden />
          Preparing instructions…
        </p>
      )}
      {failure && (
        <p role="alert" className="whitespace-pre-line text-danger">
          {failure}
        </p>
      )}
      {plan?.enabled && (
        <ol className="flex list-decimal flex-col gap-3 ps-5">
          {plan.steps.map(({ title, body }) => (
            <li key={title}>
              <b className="font-medium">{title}</b>
              <p className="text-muted">{body}</p>
            </li>
          ))}
        </ol>
      )}
      {orderUrl && (
        <Button variant="primary" className="self-start" onClick={() => void openPage(orderUrl)}>
          <Icon name="externalLink" width={16} height={16} aria-hidden />
          Open {plan?.label}
        </Button>
      )}
    </section>
  )
}

/** The chosen one keeps the focus while its instructions are prepared. */
function VendorButton({ disabled = false, onClick, ...rest }: ComponentProps<'button'>) {
  // Taking disabled out of the props keeps it from reaching the button directly, where the browser
  // would drop the focus. It goes to useOff instead, whose control props describe the state.
  const { isOff, control } = useOff<HTMLButtonElement>(disabled, {})
  // control comes after rest, so its props win over those of the caller. A button that is merely
  // marked as off could still be clicked, so the handler is taken away as well.
  return <button {...rest} {...control} type="button" onClick={isOff ? undefined : onClick} />
}
