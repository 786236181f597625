// Cloud services as pictograms, and the boundaries that hold them.

import type { Dash } from '../types.ts'
import { at, boxed, iconRow, PORTS_THIRDS, type Row, type ShapeDefinition, shapes } from './kit.ts'

/**
 * Turns a short key into a full pictogram row. The cache entry becomes the id cloud-cache with the
 * icon bolt and keywords that begin with service. The icon is named apart from the key, since the
 * two often differ: dns is drawn with signpost. Boundaries get the same cloud- prefix, so a key
 * has to be unique across both kinds, and changing a key changes the id of the shape.
 */
const service = (key: string, label: string, icon: string, keywords: string) => iconRow(`cloud-${key}`, label, icon, `service, ${keywords}`)

/**
 * Builds a row for a frame that holds other shapes. The corner radius is 8 until a side drops
 * below 200 pixels, then 4 percent of the shorter one: 1.6 at the minimum of 60 x 40. The title
 * strip is 26 high and narrows to 0.3 of the height on small frames, 12 at that minimum. The label
 * serves both as the name of the shape and as its first text. With fill set to none the inside
 * stays unpainted, so the frame does not hide what lies behind it.
 */
const boundary = (key: string, label: string, strokeDash: Dash, color: string, w: number, h: number, keywords: string): Row => [
  `cloud-${key}`,
  label,
  w,
  h,
  boxed((box) => Math.min(8, 0.04 * box.w, 0.04 * box.h)),
  at((box) => [10, 2, box.w - 20, Math.min(26, 0.3 * box.h)]),
  `boundary, container, group, ${keywords}`,
  {
    container: true,
    ports: PORTS_THIRDS,
    minW: 60,
    minH: 40,
    defaultLabel: label,
    color,
    defaultStyle: { strokeDash, fill: 'none', textAlign: 'left', bold: true },
  },
]

/**
 * Pictograms come first, then the boundaries, whose arguments after the label are dash, colour,
 * width and height. The default sizes nest, each smaller than the one before in both directions:
 * account 680 x 460, region 640 x 420, network 520 x 340, zone 420 x 300, subnet 360 x 220. A new
 * boundary should keep to that order if it is to fit inside its parent without resizing. Dash
 * styles repeat, as dashed serves both the network and the zone, so colour is what separates those
 * two.
 */
export const CLOUD_SHAPES: ShapeDefinition[] = shapes(
  'Cloud',
  // biome-ignore format: one shape a row
  [
    service('compute', 'Compute instance', 'memory', 'compute, vm, virtual machine, instance, server, ec2'),
    service('container', 'Container', 'deployed_code', 'container, docker, image, pod, runtime'),
    service('cluster', 'Container cluster', 'hub', 'cluster, kubernetes, orchestration, nodes, k8s'),
    service('function', 'Serverless function', 'functions', 'serverless, function, lambda, faas, event driven'),
    service('object-storage', 'Object storage', 'inventory_2', 'object storage, bucket, blob, files, s3, storage'),
    service('block-storage', 'Block storage', 'stacks', 'block storage, volume, disk, ssd, storage'),
    service('file-storage', 'File storage', 'folder_open', 'file storage, shared drive, nfs, smb, files'),
    service('database', 'Managed database', 'database', 'database, sql, relational, rds, postgres, mysql, db'),
    service('nosql', 'NoSQL database', 'data_object', 'nosql, document database, key value, database, json'),
    service('cache', 'Cache', 'bolt', 'cache, in-memory, redis, memcached, fast'),
    service('queue', 'Message queue', 'view_stream', 'queue, message queue, mq, buffer, jobs'),
    service('pubsub', 'Pub/sub topic', 'campaign', 'pub sub, pubsub, topic, broadcast, events, fan out'),
    service('stream', 'Event stream', 'stream', 'stream, event stream, kafka, real time, ingest'),
    service('api-gateway', 'API gateway', 'api', 'api gateway, api, endpoint, rest, gateway'),
    service('load-balancer', 'Load balancer', 'balance', 'load balancer, lb, traffic, ingress'),
    service('cdn', 'CDN', 'language', 'cdn, content delivery, edge, cache, global'),
    service('dns', 'DNS', 'signpost', 'dns, domain, name resolution, routing, records'),
    service('identity', 'Identity', 'badge', 'identity, iam, auth, sso, login, users, directory'),
    service('secrets', 'Key vault / secrets', 'key', 'key vault, secrets, kms, keys, encryption, credentials'),
    service('certificate', 'Certificate', 'verified_user', 'certificate, tls, ssl, https, trust'),
    service('waf', 'Web firewall', 'shield_lock', 'waf, firewall, security, ddos, protection'),
    service('policy', 'Policy', 'policy', 'policy, governance, compliance, rules, iam policy'),
    service('monitoring', 'Monitoring', 'monitoring', 'monitoring, metrics, observability, dashboard, alerts'),
    service('logging', 'Logging', 'receipt_long', 'logging, logs, audit, trail, events'),
    service('analytics', 'Analytics', 'analytics', 'analytics, bi, reporting, insights, charts'),
    service('warehouse', 'Data warehouse', 'warehouse', 'data warehouse, warehouse, olap, lake, big data'),
    service('etl', 'Data pipeline', 'sync_alt', 'etl, pipeline, data pipeline, transform, ingest, elt'),
    service('ml-model', 'ML model', 'model_training', 'ml, machine learning, model, training, ai'),
    service('ai', 'AI service', 'smart_toy', 'ai, assistant, llm, bot, agent, inference'),
    service('search', 'Search service', 'search', 'search, index, full text, elasticsearch, query'),
    service('vpn', 'VPN', 'vpn_lock', 'vpn, tunnel, private network, site to site, secure'),
    service('email', 'Email service', 'mail', 'email, mail, smtp, transactional, newsletter'),
    service('notification', 'Notification', 'notifications', 'notification, push, sms, alert, message'),
    service('scheduler', 'Scheduler', 'schedule', 'scheduler, cron, timer, jobs, batch'),
    service('workflow', 'Workflow', 'account_tree', 'workflow, orchestration, state machine, step functions, process'),
    service('webhook', 'Webhook', 'webhook', 'webhook, callback, integration, http event'),
    service('registry', 'Artifact registry', 'package_2', 'registry, artifacts, container registry, packages, images'),
    service('cicd', 'CI/CD pipeline', 'rocket_launch', 'ci, cd, cicd, deploy, build, pipeline, release'),
    service('backup', 'Backup', 'backup', 'backup, snapshot, restore, disaster recovery, dr'),
    service('iot-hub', 'IoT hub', 'sensors', 'iot, devices, telemetry, hub, edge'),
    service('billing', 'Billing', 'payments', 'billing, cost, payments, invoice, budget'),
    boundary('vpc', 'VPC / network', 'dashed', '#7C3AED', 520, 340, 'vpc, vnet, virtual network, private network, network boundary'),
    boundary('subnet', 'Subnet', 'dotted', '#0891B2', 360, 220, 'subnet, public subnet, private subnet, network segment'),
    boundary('region', 'Region', 'dashdot', '#2563EB', 640, 420, 'region, geography, location, data centre region'),
    boundary('zone', 'Availability zone', 'dashed', '#0D9488', 420, 300, 'availability zone, az, zone, fault domain'),
    boundary('account', 'Account / project', 'solid', '#475569', 680, 460, 'account, project, subscription, tenant, organisation'),
  ],
  'cloud',
)
