// Colours to begin with: greys, then the round of hues, then pale ones.
export const PALETTE = [
  ...['#1c1917', '#57534e', '#a8a29e', '#e7e5e4', '#ffffff', '#7f1d1d', '#dc2626', '#f97316'],
  ...['#f59e0b', '#fde047', '#65a30d', '#16a34a', '#0d9488', '#0ea5e9', '#2563eb', '#6d5dfc'],
  ...['#9333ea', '#db2777', '#fecaca', '#fed7aa', '#fef08a', '#bbf7d0', '#bae6fd', '#ddd6fe'],
]
