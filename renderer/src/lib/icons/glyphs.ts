// Written by tools/icons.mjs: the icons in assets/icons.woff2 and their characters.
export const glyphList =
  '1:31 3d:ed38 abc:eb94 ac_unit:eb3b accessibility:e84e accessibility_new:e92c account_balance:e84f account_balance_wallet:e850 ' +
  'account_circle:f20b account_tree:e97a add:e145 add_a_photo:e439 add_box:e146 add_chart:ef3c add_circle:e990 add_column_left:f425 ' +
  'add_column_right:f424 add_comment:e266 add_link:e178 add_photo_alternate:e43e add_reaction:e1d3 add_row_above:f423 ' +
  'add_row_below:f422 add_task:f23a add_to_home_screen:f2b9 add_to_photos:e39d add_to_queue:e05c admin_panel_settings:ef3d ' +
  'ads_click:e762 air:efd8 alarm:e855 alarm_add:e856 alarm_off:e857 alarm_on:e858 album:e019 align_horizontal_center:e00f ' +
  'align_horizontal_left:e00d align_horizontal_right:e010 align_vertical_bottom:e015 align_vertical_center:e011 ' +
  'align_vertical_top:e00c alt_route:f184 alternate_email:e0e6 analytics:ef3e anchor:f1cd animation:e71c apartment:ea40 api:f1b7 ' +
  'approval:e982 apps:e5c3 architecture:ea3b archive:e149 area_chart:e770 arrow_back:e5c4 arrow_downward:e5db arrow_drop_down:e5c5 ' +
  'arrow_drop_up:e5c7 arrow_forward:e5c8 arrow_left:e5de arrow_outward:f8ce arrow_range:f69b arrow_right:e5df arrow_right_alt:e941 ' +
  'arrow_selector_tool:f82f arrow_upward:e5d8 article:ef42 article_shortcut:f587 aspect_ratio:e85b assignment:e85d ' +
  'assignment_ind:e85e assignment_late:e85f assignment_turned_in:e862 asterisk:f525 attach_email:ea5e attach_file:e226 ' +
  'attach_money:e227 attachment:e2bc auto_awesome:e65f auto_awesome_mosaic:e660 auto_awesome_motion:e661 auto_fix_high:e663 ' +
  'auto_stories:e666 automation:f421 autorenew:e863 av_timer:e01b avg_pace:f6bb back_hand:e764 background_grid_small:f79d ' +
  'background_replace:f20a backspace:e14a backup:e864 badge:ea67 balance:eaf6 bar_chart:e26b bar_chart_4_bars:f681 barcode:e70b ' +
  'battery_5_bar:f0a0 battery_full:e1a5 bedtime:f159 biotech:ea3a block:f08c blur_circular:e3a2 blur_linear:e3a3 blur_medium:e84c ' +
  'blur_on:e3a5 bolt:ea0b book:e86e book_2:f53e bookmark:e8e7 bookmark_add:e598 bookmark_added:e599 bookmark_remove:e59a ' +
  'bookmarks:e98b border_all:e228 border_bottom:e229 border_clear:e22a border_color:e22b border_inner:e22d border_left:e22e ' +
  'border_outer:e22f border_right:e230 border_style:e231 border_top:e232 bottom_panel_open:f729 box:f5a4 box_add:f5a5 box_edit:f5a6 ' +
  'brightness_6:e3ab broken_image:e3ad browse:eb13 brush:e3ae bubble:ef83 bubble_chart:e6dd bug_report:e868 build:f8cd cable:efe6 ' +
  'cached:e86a cake:e7e9 calculate:ea5f calendar_add_on:ef85 calendar_month:ebcc calendar_today:e935 calendar_view_day:e936 ' +
  'calendar_view_month:efe7 calendar_view_week:efe8 call:f0d4 call_merge:e0b3 call_split:e0b6 camera:e3af campaign:ef49 cancel:e888 ' +
  'cancel_presentation:e0e9 candlestick_chart:ead4 capture:f727 cards:e991 casino:eb40 cast:e307 category:e72c celebration:ea65 ' +
  'cell_merge:f82e cell_tower:ebba center_focus_strong:e3b4 chair:efed change_history:e86b chat:e0c9 chat_bubble:e0cb check:e668 ' +
  'check_box:e9de check_box_outline_blank:e835 check_circle:f0be check_circle_outline:f0be check_small:f88b checklist:e6b1 ' +
  'checklist_rtl:e6b3 chevron_left:e5cb chevron_right:e5cc circle:ef4a circle_notifications:e994 cleaning_services:f0ff ' +
  'clear_all:e0b8 close:e5cd close_fullscreen:f1cf closed_caption:e996 cloud:f15c cloud_circle:e2be cloud_done:e2bf ' +
  'cloud_download:e2c0 cloud_lock:f386 cloud_off:e2c1 cloud_sync:eb5a cloud_upload:e2c3 cloudy_snowing:e810 co_present:eaf0 code:e86f ' +
  'code_blocks:f84d code_off:e4f3 coffee:efef cognition:e09f collections:e3d3 colorize:e3b8 comment:e24c commit:eaf5 compare:e3b9 ' +
  'compare_arrows:e915 compass_calibration:e57c computer:e31e construction:ea3c contact_emergency:f8d1 contact_mail:e0d0 ' +
  'contact_page:f22e contact_phone:f0c0 contact_support:e94c contacts:e0ba content_copy:e14d content_cut:e14e content_paste:e14f ' +
  'content_paste_go:ea8e contract:f5a0 contrast:eb37 control_point_duplicate:e3bb conversation:ef2f cookie:eaac copyright:e90c ' +
  'cottage:e587 create_new_folder:e2cc credit_card:e8a1 crop:e3be crop_16_9:e3bc crop_free:e3c2 crop_landscape:e3c3 ' +
  'crop_portrait:e3c5 crop_rotate:e437 crop_square:e3c6 csv:e6cf currency_pound:eaf1 curtains:ec1e cycle:f854 dark_mode:e51c ' +
  'dashboard:e871 dashboard_customize:e99b data_object:ead3 data_table:e99c data_usage:eff2 database:f20e database_upload:f3dc ' +
  'dataset:f8ee date_range:e916 deblur:eb77 deck:ea42 delete:e92e delete_forever:e92b delete_sweep:e16c density_small:eba8 ' +
  'deployed_code:f720 deployed_code_history:f5f3 deployed_code_update:f5f4 description:e873 deselect:ebb6 design_services:f10a ' +
  'desk:f8f4 deskphone:f7fa desktop_windows:e30c destruction:f585 details:e3c8 developer_board:e30d device_hub:e335 devices:e326 ' +
  'diamond:ead5 difference:eb7d directions:e52e directions_bike:e52f directions_car:eff7 directions_walk:e536 diversity_3:f8d9 ' +
  'dns:e875 do_not_disturb_on:f08f dock_to_bottom:f7e6 dock_to_left:f7e5 dock_to_right:f7e4 docs:ea7d domain:e7ee done:e876 ' +
  'done_all:e877 donut_large:e917 donut_small:e918 door_front:effd door_open:e77c download:f090 download_done:f091 downloading:f001 ' +
  'draft:e66d drafts:e151 drag_indicator:e945 draw:e746 draw_collage:f7f7 dresser:e210 drive_file_move:e9a1 ' +
  'drive_file_rename_outline:e9a2 drive_folder_upload:e9a3 dropdown:e9a4 duo:e9a5 dynamic_feed:ea14 dynamic_form:f1bf east:f1df ' +
  'eco:ea35 edit:f097 edit_document:f88c edit_note:e745 edit_square:f88d electrical_services:f102 emoji_emotions:ea22 ' +
  'emoji_events:ea23 emoji_objects:ea24 emoji_people:ea1d emoji_symbols:ea1e enable:f188 encrypted:e593 engineering:ea3d equal:f77b ' +
  'error:f8b6 error_outline:f8b6 euro:ea15 ev_shadow:ef8f event:e878 event_available:e614 event_busy:e615 event_note:e616 ' +
  'event_repeat:eb7b event_upcoming:f238 exit_to_app:e879 expand:e94f expand_less:e5ce expand_more:e5cf explore:e87a explore_off:e9a8 ' +
  'explosion:f685 exposure:e3f6 exposure_plus_1:e800 extension:e87b extension_off:e4f5 eyebrow:eeb3 eyeglasses:f6ee fact_check:f0c5 ' +
  'fast_forward:e01f fast_rewind:e020 favorite:e87e feedback:e87f fiber_manual_record:e061 file_copy:e173 file_export:f3b2 ' +
  'file_open:eaf3 file_save:f17f files:ea85 filter:e3d3 filter_alt:ef4f filter_alt_off:eb32 filter_center_focus:e3dc filter_list:e152 ' +
  'filter_vintage:e3e3 finance:e6bf find_in_page:e880 find_replace:e881 fingerprint:e90d first_page:e5dc fit_screen:ea10 ' +
  'fitness_center:eb43 flag:f0c6 flag_2:f40f flash_on:e3e7 flight:e539 flip:e3e8 flip_to_back:e882 flip_to_front:e883 flowchart:f38d ' +
  'folder:e2c7 folder_copy:ebbd folder_managed:f775 folder_off:eb83 folder_open:e2c8 folder_shared:e2c9 folder_special:e617 ' +
  'folder_zip:eb2c forest:ea99 fork_right:ebac format_align_center:e234 format_align_justify:e235 format_align_left:e236 ' +
  'format_align_right:e237 format_bold:e238 format_clear:e239 format_color_fill:e23a format_color_reset:e23b format_color_text:e23c ' +
  'format_h1:f85d format_h2:f85e format_h3:f85f format_image_left:f863 format_image_right:f864 format_indent_decrease:e23d ' +
  'format_indent_increase:e23e format_ink_highlighter:f82b format_italic:e23f format_letter_spacing:f773 format_line_spacing:e240 ' +
  'format_list_bulleted:e241 format_list_bulleted_add:f849 format_list_numbered:e242 format_paint:e243 format_paragraph:f865 ' +
  'format_quote:e244 format_shapes:e25e format_size:e245 format_strikethrough:e246 format_textdirection_l_to_r:e247 ' +
  'format_underlined:e249 format_underlined_squiggle:f885 forum:e8af forward:f57a forward_10:e056 free_cancellation:e748 ' +
  'front_hand:e769 fullscreen:e5d0 fullscreen_exit:e5d1 function:f866 functions:e24a gavel:e90e gesture:e155 gif:e908 gif_box:e7a3 ' +
  'gpp_bad:f012 gpp_good:f013 gpp_maybe:f014 gps_fixed:e55c grade:f09a gradient:e3e9 grain:e3ea graphic_eq:e1b8 grid_3x3:f015 ' +
  'grid_4x4:f016 grid_goldenratio:f017 grid_off:e3eb grid_on:e3ec grid_view:e9b0 group:ea21 group_add:e7f0 group_off:e747 ' +
  'group_work:e886 groups:f233 groups_2:f8df h:68 handshake:ebcb handyman:f10b hard_drive:f80e hardware:ea59 hdr_strong:e3f1 ' +
  'headphones:f01f health_and_safety:e1d5 hearing:e023 height:ea16 help:e8fd help_center:f1c0 help_outline:e8fd hexagon:eb39 ' +
  'hide:ef9e history:e8b3 history_edu:ea3e history_toggle_off:f17d home:e9b2 home_repair_service:f100 home_storage:f86c ' +
  'home_work:f030 horizontal_distribute:e014 horizontal_rule:f108 horizontal_split:e947 hotel:e549 hourglass:ebff ' +
  'hourglass_bottom:ea5c hourglass_empty:e88b hourglass_top:ea5b house:ea44 html:eb7e http:e902 hub:e9f4 id_card:f4ca image:e3f4 ' +
  'image_search:e43f import_contacts:e0e0 import_export:e8d5 inbox:e156 info:e88e info_i:f59b ink_eraser:e6d0 ink_highlighter:e6d1 ' +
  'ink_marker:e6d2 ink_pen:e6d3 input:e890 input_circle:f71a insert_chart:f0cc insert_comment:e24c insert_drive_file:e66d ' +
  'insert_emoticon:ea22 insert_link:e250 insert_page_break:eaca insert_photo:e3f4 insights:f092 integration_instructions:ef54 ' +
  'interests:e7c8 interpreter_mode:e83b inventory:e179 inventory_2:e1a1 invert_colors:e891 ios_share:e6b8 join:f84f join_full:f84f ' +
  'join_inner:eaf4 join_left:eaf2 keep:f027 keep_off:e6f9 key:e73c key_off:eb84 key_vertical:f51a keyboard:e312 ' +
  'keyboard_arrow_down:e313 keyboard_arrow_left:e314 keyboard_arrow_right:e315 keyboard_arrow_up:e316 keyboard_command_key:eae7 ' +
  'keyboard_return:e31b keyboard_tab:e31c label:e893 label_off:e9b6 lan:eb2f landscape:e564 language:ea07 laptop:e31e laptop_mac:e320 ' +
  'lasso_select:eb03 last_page:e5dd launch:e89e layers:e53b layers_clear:e53c leaderboard:f20c left_panel_close:f717 ' +
  'left_panel_open:f716 legend_toggle:f11b library_add:e03c library_books:e02f library_music:e030 light:f02a light_mode:e518 ' +
  'lightbulb:e90f lightbulb_2:f3e3 line_curve:f757 line_end:f826 line_start:f825 line_style:e919 line_weight:e91a linear_scale:e260 ' +
  'link:e250 link_off:e16f list:e896 live_help:e0c6 local_cafe:eb44 local_fire_department:ef55 local_movies:e8da local_offer:f05b ' +
  'location_off:e0c7 location_on:f1db lock:e899 lock_clock:ef57 lock_open:e898 lock_person:f8f3 lock_reset:eade login:ea77 ' +
  'logout:e9ba low_priority:e16d lowercase:f48a mail:e159 manage_accounts:f02e manage_search:f02f map:e55b map_search:f3ca ' +
  'margin:e9bb mark_chat_unread:f189 mark_email_read:f18c mark_email_unread:f18a markdown:f552 match_case:f6f1 match_word:f6f0 ' +
  'mediation:efa7 medical_services:f109 meeting_room:eb4f memory:e322 memory_alt:f7a3 menu:e5d2 menu_book:ea19 menu_open:e9bd ' +
  'merge:eb98 merge_type:e252 mic:e31d mic_off:e02b mindfulness:f6e0 mobile:e7ba mode_comment:e253 model_training:f0cf money:e57d ' +
  'monitor_heart:eaa2 monitoring:f190 mood:ea22 more:e619 more_horiz:e5d3 more_time:ea5d more_vert:e5d4 motion_photos_on:e9c1 ' +
  'mouse:e323 move:e740 move_down:eb61 move_group:f715 move_to_inbox:e168 move_up:eb64 movie:e404 moving:e501 multiline_chart:e6df ' +
  'music_note:e405 music_video:e063 my_location:e55c navigation:e55d near_me:e569 near_me_disabled:f1ef neurology:e10e new_label:e609 ' +
  'news:e032 newspaper:eb81 nightlight:f03d no_encryption:f03f no_meeting_room:eb4e north:f1e0 north_east:f1e1 north_west:f1e2 ' +
  'note:e66d note_add:e89c notes:e26c notifications:e7f5 notifications_active:e7f7 notifications_off:e7f6 numbers:eac7 ' +
  'offline_bolt:e932 opacity:e91c open_in_browser:e89d open_in_full:f1ce open_in_new:e89e open_in_new_off:e4f6 outbound:e1ca ' +
  'outbox:ef5f output:ebbe output_circle:f70e overview:e4a7 owl:f3b4 pace:f6b8 package:e48f package_2:f569 pages:e7f9 pageview:e8a0 ' +
  'paid:f041 palette:e40a pan_tool:e925 pan_tool_alt:ebb9 pan_zoom:f655 park:ea63 partly_cloudy_day:f172 password:f042 ' +
  'password_2:f4a9 pattern:f043 pause:e034 pause_circle:e1a2 payments:ef63 pen_size_1:f755 pen_size_2:f754 pen_size_3:f753 ' +
  'pending:ef64 pending_actions:f1bb pentagon:eb50 people:ea21 percent:eb58 percent_discount:f244 perm_media:e8a7 person:f0d3 ' +
  'person_add:ea4d person_pin:e55a person_pin_circle:e56a person_remove:ef66 person_search:f106 pets:e91d phone:f0d4 ' +
  'phone_iphone:f2da photo:e693 photo_camera:e412 photo_filter:e43b photo_library:e413 photo_size_select_large:e433 piano:e521 ' +
  'picture_as_pdf:e415 picture_in_picture:e8aa picture_in_picture_alt:e911 pie_chart:f0da pie_chart_outline:f0da pill:e11f pin:f045 ' +
  'pin_drop:e55e pinch:eb38 pivot_table_chart:e9ce place:f1db play_arrow:e037 play_circle:e1c4 play_pause:f137 playlist_add:e03b ' +
  'playlist_add_check:e065 playlist_remove:eb80 plumbing:f107 podcasts:f048 policy:ea17 policy_alert:f407 polyline:ebbb pool:eb48 ' +
  'post_add:ea20 potted_plant:f8aa power:e63c power_settings_new:f8c7 present_to_all:e0df preview:f1c5 print:e8ad priority:efb4 ' +
  'priority_high:e645 privacy_tip:f0dc problem:e122 progress_activity:e9d0 psychology:ea4a psychology_alt:f8ea public:e80b ' +
  'public_off:f1ca publish:e255 push_pin:f10d qr_code:ef6b qr_code_2:e00a query_stats:e4fc queue_music:e03d quickreply:ef6c ' +
  'radar:f04e radio:e03e radio_button_checked:e837 radio_button_partial:f560 radio_button_unchecked:e836 rainy:f176 rate_review:e560 ' +
  'rebase:f845 receipt:e8b0 receipt_long:ef6e recent_actors:e03f record_voice_over:e91f rectangle:eb54 redo:e15a refresh:e5d5 ' +
  'regular_expression:f750 remove:e15b remove_circle_outline:f08f reorder:e8fe repeat:e040 replay:e042 replay_10:e059 reply:e15e ' +
  'reply_all:e15f report:f052 report_problem:f083 request_quote:f1b6 resize:f707 restart_alt:f053 restaurant:e56c restore:e8b3 ' +
  'restore_from_trash:e938 resume:f7d0 reviews:f07c right_panel_close:f705 right_panel_open:f704 robot:f882 robot_2:f5d0 rocket:eba5 ' +
  'rocket_launch:eb9b rotate_90_degrees_ccw:e418 rotate_left:e419 rotate_right:e41a rounded_corner:e920 route:eacd router:e328 ' +
  'rss_feed:e0e5 rule:f1c2 save:e161 save_as:eb60 savings:e2eb scale:eb5f scatter_plot:e268 schedule:efd6 schedule_send:ea0a ' +
  'schema:e4fd school:e80c science:ea4b score:e269 screen_share:e0e2 script:f45f sd:e9dd sd_card:e623 search:ef7a search_off:ea76 ' +
  'security:e32a security_update:f2cd segment:e94b select:f74d select_all:e162 select_window:e6fa self_improvement:ea78 sell:f05b ' +
  'send:e163 sensors:e51e sentiment_satisfied:e813 settings:e8b8 settings_backup_restore:e8ba settings_ethernet:e8be shapes:e602 ' +
  'share:e80d shield:e9e0 shield_lock:f686 shield_person:f650 shift:e5f2 shopping_bag:f1cc shopping_cart:e8cc short_text:e261 ' +
  'show_chart:e6e1 side_navigation:e9e2 signal_disconnected:f239 signpost:eb91 sim_card:e32b skip_next:e044 skip_previous:e045 ' +
  'slide_library:f822 slideshow:e41b smart_button:f1c1 smart_card_reader:f4a5 smart_display:f06a smart_toy:f06c smartphone:e7ba ' +
  'sms:e625 snooze:e046 sort:e164 source:f1c8 south:f1e3 south_east:f1e4 south_west:f1e5 spa:eb4c space_dashboard:e66b ' +
  'special_character:f74a speech_to_text:f8a7 speed:e9e4 spellcheck:e8ce split_scene:f3bf splitscreen:f06d sports_esports:ea28 ' +
  'sports_soccer:ea2f sprinkler:e29a sql:fff95 square:eb36 square_foot:ea49 ssid_chart:eb66 stack:f609 stacked_bar_chart:e9e6 ' +
  'stacked_line_chart:f22b stacks:f500 stadium:eb90 star:f09a star_border:f09a star_half:e839 stars:e8d0 start:e089 step:f6fe ' +
  'steps:f6da sticky_note_2:f1fc stop:e047 stop_circle:ef71 stop_screen_share:e0e3 storage:e1db store:e8d1 storefront:ea12 ' +
  'straight:eb95 straighten:e41c stream:e9e9 strikethrough_s:e257 style:e41d stylus:f604 stylus_note:f603 ' +
  'subdirectory_arrow_right:e5da subject:e8d2 subscript:f111 subtitles:e048 sunny:e81a superscript:f112 supervised_user_circle:e939 ' +
  'supervisor_account:e8d3 support:ef73 support_agent:f0e2 swap_calls:e0d7 swap_horiz:e8d4 swap_vert:e8d5 switch:e1f4 sync:e627 ' +
  'sync_alt:ea18 sync_disabled:e628 sync_lock:eaee sync_problem:e629 tab:e8d8 tab_close:f745 table:f191 table_chart:e265 ' +
  'table_edit:f3c6 table_restaurant:eac6 table_rows:f101 table_rows_narrow:f73f table_view:f1be tablet:e32f tablet_mac:e331 tabs:e9ee ' +
  'tag:e9ef target:e719 task:f075 task_alt:e2e6 tenancy:f0e3 terminal:eb8e text_decrease:eadd text_fields:e262 text_format:e165 ' +
  'text_increase:eae2 text_to_speech:f1bc texture:e421 theaters:e8da thermostat:f076 thumb_down:f578 thumb_up:f577 thumbnail_bar:f734 ' +
  'thunderstorm:ebdb timeline:e922 timer:e425 timer_off:e426 timer_pause:f4bb tips_and_updates:e79a title:e264 toast:efc1 toc:e8de ' +
  'today:e8df token:ea25 tonality:e427 toolbar:e9f7 tooltip:e9f8 topic:f1c8 touch_app:e913 tour:ef75 toys:e332 traffic:e565 ' +
  'train:e570 transcribe:f8ec transform:e428 transition_fade:f50c transition_push:f50b transition_slide:f50a translate:e8e2 ' +
  'travel_explore:e2db trending_down:e8e3 trending_flat:e8e4 trending_up:e8e5 trip_origin:e57b trophy:ea23 tune:e429 turn_right:ebab ' +
  'tv:e63b u_turn_right:eba2 unarchive:e169 undo:e166 unfold_less:e5d6 unfold_more:e5d7 ungroup:f731 unpublished:f236 ' +
  'unsubscribe:e0eb upcoming:f07e update:e923 upload:f09b upload_2:f521 upload_file:e9fc usb:e1e0 usb_off:e4fa verified_user:f013 ' +
  'vertical_align_center:e259 vertical_distribute:e076 vertical_split:e949 video_call:e070 video_library:e04a videocam:e04b ' +
  'videocam_off:e04c videogame_asset:e338 view_agenda:e8e9 view_array:e8ea view_carousel:e8eb view_column:e8ec view_comfy:e42a ' +
  'view_compact:e42b view_day:e8ed view_in_ar:efc9 view_kanban:eb7f view_list:e8ef view_module:e8f0 view_quilt:e8f1 view_sidebar:f114 ' +
  'view_stream:e8f2 view_timeline:eb85 view_week:e8f3 vignette:e435 visibility:e8f4 visibility_lock:f653 visibility_off:e8f5 ' +
  'voice_chat:e62e voice_over_off:e94a voicemail:e0d9 volume_down:e04d volume_off:e04f volume_up:e050 volunteer_activism:ea70 ' +
  'vpn_key:e0da vpn_lock:e62f wallpaper:e1bc wand_stars:f31e warehouse:ebb8 warning:f083 watch:e334 water_drop:e798 ' +
  'waterfall_chart:ea00 waving_hand:e766 wb_sunny:e430 web:e66a web_asset:e069 webhook:eb92 weekend:e16b west:f1e6 widgets:e1bd ' +
  'wifi:e63e wifi_off:e648 window:f088 window_open:e78c work:e943 workspace_premium:e7af workspaces:ea0f wrap_text:e25b x:78 ' +
  'zoom_in:e8ff zoom_in_map:eb2d zoom_out:e900 zoom_out_map:e56b'
