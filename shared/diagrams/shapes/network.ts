// Devices and links of a computer network, as pictograms.
import { iconRow, type ShapeDefinition, shapes } from './kit.ts'

/**
 * The key becomes part of the shape's id ("router" gives "net-router") and the icon is named
 * separately, so "switch" can draw "settings_ethernet". Changing a key changes the id, and a
 * lookup by the old one then falls back to the plain process shape, as getShape does for unknown
 * ids.
 */
const device = (key: string, label: string, icon: string, keywords: string) => iconRow(`net-${key}`, label, icon, keywords)

/**
 * The palette test compares the size of each category with a fixed number, so adding or removing
 * one of these sixteen rows needs a new count there.
 */
export const NETWORK_SHAPES: ShapeDefinition[] = shapes(
  'Network',
  [
    device('router', 'Router', 'router', 'router, gateway, wan, routing'),
    device('switch', 'Switch', 'settings_ethernet', 'switch, ethernet, lan, ports'),
    device('hub', 'Hub', 'device_hub', 'hub, repeater, splitter'),
    device('firewall', 'Firewall', 'shield', 'firewall, security, filter, protection'),
    device('server', 'Server', 'dns', 'server, rack, host, machine'),
    device('storage', 'Storage', 'hard_drive', 'storage, nas, san, disk'),
    device('internet', 'Internet', 'public', 'internet, web, globe, wan'),
    device('access-point', 'Access point', 'wifi', 'access point, wifi, wireless, wlan'),
    device('modem', 'Modem', 'cable', 'modem, cable, dsl, fibre, fiber'),
    device('desktop', 'Desktop computer', 'desktop_windows', 'desktop, computer, pc, workstation'),
    device('laptop', 'Laptop', 'laptop_mac', 'laptop, notebook, computer'),
    device('phone', 'Mobile phone', 'smartphone', 'phone, mobile, smartphone, handset'),
    device('desk-phone', 'Desk phone', 'deskphone', 'desk phone, telephone, voip'),
    device('printer', 'Printer', 'print', 'printer, print, scanner'),
    device('camera', 'Camera', 'videocam', 'camera, video, cctv, surveillance'),
    device('mast', 'Radio mast', 'cell_tower', 'mast, antenna, cell tower, mobile network, 5g'),
  ],
  'network, device',
)
