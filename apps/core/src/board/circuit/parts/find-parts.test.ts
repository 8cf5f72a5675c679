import { expect, test } from 'vitest'
import { findParts, type LibraryEntry } from './find-parts.ts'

const entries: LibraryEntry[] = [
  ['Connector_USB:USB_C_Receptacle_16P_Horizontal', ''],
  ['Connector_USB:USB_C_Receptacle_24P_Horizontal', ''],
  ['Connector_USB:USB_A_Plug', ''],
  ['Connector_USB:USB_C_Plug', ''],
  ['Interface_USB:Sink', 'USB Type-C'],
  ['TerminalBlock:Block_1x01_ScrewM3', ''],
  ['TerminalBlock:Block_1x02_P5.00mm', ''],
  ['Connector_PinHeader_2.54mm:PinHeader_1x04_P2.54mm_Vertical', ''],
  ['Connector_PinHeader_2.54mm:PinHeader_1x40_P2.54mm_Vertical', ''],
  ['Driver_Motor:DRV8833', 'Dual H-bridge motor driver'],
  ['Driver_Motor:A4950', 'H-bridge motor driver'],
  ['Battery:Holder_18650', ''],
  ['Battery:Holder_2460_1xAA', ''],
  ['Battery_Management:Charger-2', '4.20 V, SOT-23-5'],
  ['Battery_Management:Charger-5', '4.50 V, SOT-23-5'],
  ['MCU:Tiny26-8P', '8 MHz', 'Package_DIP:DIP-20_W7.62mm'],
  ['MCU:Tiny402-SS', '20 MHz', 'Package_SO:SOIC-8_3.9x4.9mm_P1.27mm'],
].map(([id = '', about = '', footprint = '']) => ({ kind: 'footprint', id, about, footprint }))

test.each([
  ['usb c connector 16 pin', 'Connector_USB:USB_C_Receptacle_16P_Horizontal'],
  ['usb-c socket, 16 pins', 'Connector_USB:USB_C_Receptacle_16P_Horizontal'],
  ['usb c', 'Connector_USB:USB_C_Plug'],
  ['2 pin screw terminal', 'TerminalBlock:Block_1x02_P5.00mm'],
  ['pin header 4 pins', 'Connector_PinHeader_2.54mm:PinHeader_1x04_P2.54mm_Vertical'],
  ['dual motor driver', 'Driver_Motor:DRV8833'],
  ['Driver_Motor:A4950E', 'Driver_Motor:A4950'],
  ['aa holder', 'Battery:Holder_2460_1xAA'],
  ['charger sot-23-5', 'Battery_Management:Charger-2'],
  ['tiny 8 pins', 'MCU:Tiny402-SS'],
  ['flux capacitor', undefined],
])('%s', (query, id) => expect(findParts(entries, query)[0]?.id).toBe(id))
